/*
 * Makes a self-signed certificate for one IP address, enters it as trusted in a certificate
 * database under the given home folder, and returns an HTTPS server that answers from a table of
 * pages. The tools run synchronously, so the key and certificate exist before the server reads
 * them.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:https';
import { join } from 'node:path';

/** Pages by their paths, with a certificate that a browser trusts whose `HOME` is the folder. It still has to listen. */
export function webSite(home: string, address: string, pages: Readonly<Record<string, string>>) {
  const [key, cert, trusted] = [join(home, 'site.key'), join(home, 'site.pem'), join(home, '.pki', 'nssdb')];
  mkdirSync(trusted, { recursive: true });
  const run = (program: string, words: string, ...paths: string[]) =>
    execFileSync(program, [...words.split(' '), ...paths], { stdio: 'ignore' });
  const subject = `-subj /CN=graphics -addext subjectAltName=IP:${address}`;
  run('openssl', `req -x509 -nodes -newkey ec -pkeyopt ec_paramgen_curve:P-256 ${subject} -keyout`, key, '-out', cert);
  run('certutil', '-N --empty-password -d', `sql:${trusted}`);
  run('certutil', '-A -n graphics -t C,, -d', `sql:${trusted}`, '-i', cert);
  return createServer({ key: readFileSync(key), cert: readFileSync(cert) }, ({ url = '' }, response) => {
    const page = pages[url] ?? '';
    // A page whose text starts as a web address becomes a redirect to it. A path that isn't in the
    // table gets an empty page with status 200, not 404.
    if (/^https?:/.test(page)) response.writeHead(302, { Location: page }).end();
    else response.writeHead(200, { 'Content-Type': 'text/html' }).end(`<!doctype html>${page}`);
  });
}
