import { execFile } from 'node:child_process';
import { SOUND_IN_STEP } from '../../app/files/finish-recording.ts';
import type { Order } from './order.ts';

/** In the order in which they are tried, each with what keeps it fast and its keyframes regular. */
const videoEncoders = {
  h264_nvenc: '-preset p4 -rc cbr -no-scenecut 1',
  h264_qsv: '-preset veryfast',
  libx264: '-preset veryfast -sc_threshold 0 -x264-params sync-lookahead=0:nal-hrd=cbr',
} as const;

export type VideoEncoder = keyof typeof videoEncoders;

const heights = { '720p': 720, '1080p': 1080, '1440p': 1440, '4k': 2160 } as const;

/** Microseconds. It also ends an ffmpeg that waits for a server when the helper is killed. */
const SERVER_PATIENCE = 10_000_000;
const TRIAL_MS = 10_000;

const words = (...lines: readonly (string | false)[]): string[] => lines.filter(Boolean).join(' ').split(' ');

/** The best that encodes a picture on this computer. Nothing without a working ffmpeg. */
export async function findVideoEncoder(ffmpeg: string): Promise<VideoEncoder | undefined> {
  const encoders = Object.keys(videoEncoders) as VideoEncoder[];
  const works = await Promise.all(
    encoders.map((encoder) => {
      const trial = words('-f lavfi -i color=s=640x360 -frames:v 1 -c:v', encoder, videoEncoders[encoder], '-f null -');
      return new Promise<boolean>((resolve) => {
        const options = { timeout: TRIAL_MS, killSignal: 'SIGKILL', windowsHide: true } as const;
        execFile(ffmpeg, trial, options, (failure) => resolve(!failure));
      });
    }),
  );
  return encoders.find((_, at) => works[at]);
}

/** As ffmpeg divides an address: one name or two lead to the application, and what follows is the key. */
const ADDRESS_AND_KEY = /^(rtmps?:\/\/[^/]+\/[^/]+\/(?:[^/?:]+\/)?)(.+)$/;

/**
 * Every user of the computer can read a command line, so the key comes by a file that is open as number 3. Windows has no
 * such way, and shows a command line to its owner only.
 */
export function hideKey(rtmpUrl: string): { readonly target: readonly string[]; readonly preset?: string } {
  const [, address, key] = (process.platform !== 'win32' && ADDRESS_AND_KEY.exec(rtmpUrl)) || [];
  if (!address) return { target: [rtmpUrl] };
  return { target: ['-fpre', '/dev/fd/3', address], preset: `rtmp_playpath=${key}\n` };
}

/** Always encodes anew: the browser's recorder has the canvas's size, and keeps to no bit rate. */
export function ffmpegArguments(
  order: Order,
  encoder: VideoEncoder,
  trustedCertificates: string,
  target: readonly string[],
): string[] {
  const { fps, videoBitrate, rtmpUrl } = order;
  const height = heights[order.resolution];
  const isSecure = rtmpUrl.startsWith('rtmps:');
  // The recorder writes full range without saying so: left alone, grey 240 would become white.
  const colors = 'in_range=pc:in_color_matrix=bt709:out_range=tv:out_color_matrix=bt709';
  return [
    ...words(
      // The log tells by its levels what is a complaint.
      '-hide_banner -loglevel level+info -stats',
      // Each further thread, here and of the encoder, holds back one more picture: with one for each processor, viewers
      // would see everything a second later.
      '-threads 2 -fpsprobesize 0',
      // Microseconds. The first slice holds half a second, and often less: more would have to wait for the second.
      '-analyzeduration 100000',
      `-f ${order.inputFormat === 'mp4' ? 'mp4' : 'matroska'} -i pipe:0`,
      // Platforms refuse a stream without sound.
      !order.hasAudio && '-f lavfi -i anullsrc -shortest',
      `-vf fps=${fps},scale=-2:${height}:${colors},format=${encoder === 'h264_qsv' ? 'nv12' : 'yuv420p'}`,
      '-colorspace bt709 -color_primaries bt709 -color_trc bt709 -color_range tv',
      `-c:v ${encoder} ${videoEncoders[encoder]} -g ${fps * order.keyframeInterval}`,
      // Larger pictures need them all.
      `-threads ${height > 1080 ? 0 : 4}`,
      `-b:v ${videoBitrate}k -minrate ${videoBitrate}k -maxrate ${videoBitrate}k -bufsize ${2 * videoBitrate}k`,
      `${SOUND_IN_STEP} -c:a aac -b:a ${order.audioBitrate}k`,
      `-ar ${order.audioSampleRate} -ac ${order.audioChannelCount}`,
      `-f flv -flvflags no_duration_filesize -rw_timeout ${SERVER_PATIENCE}`,
      // Sound would go ahead of a first picture that is ten seconds late, and that picture would end the output.
      '-max_interleave_delta 0',
      // Otherwise it accepts any certificate.
      isSecure && '-tls_verify 1',
    ),
    ...(isSecure && trustedCertificates ? ['-ca_file', trustedCertificates] : []),
    ...target,
  ];
}
