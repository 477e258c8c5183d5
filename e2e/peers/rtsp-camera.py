# A camera's video: one colour with a ball that moves, at /small, behind a Digest login.
# Arguments: the address to listen at, and the port (0 for any). The login comes from the environment.
import os
import sys

import gi

gi.require_version('Gst', '1.0')
gi.require_version('GstRtspServer', '1.0')
from gi.repository import GLib, Gst, GstRtsp, GstRtspServer

Gst.init(None)
factory = GstRtspServer.RTSPMediaFactory()
factory.set_launch(
    '( videotestsrc is-live=true pattern=ball background-color=0xff00c000'
    ' ! video/x-raw,format=I420,width=1280,height=720,framerate=15/1'
    ' ! x264enc speed-preset=ultrafast tune=zerolatency key-int-max=15 ! rtph264pay name=pay0 )'
)
permissions = GstRtspServer.RTSPPermissions()
for right in ('media.factory.access', 'media.factory.construct'):
    permissions.add_permission_for_role('crew', right, True)
factory.set_permissions(permissions)
token = GstRtspServer.RTSPToken()
token.set_string('media.factory.role', 'crew')
auth = GstRtspServer.RTSPAuth()
auth.set_supported_methods(GstRtsp.RTSPAuthMethod.DIGEST)
auth.add_digest(os.environ['CAMERA_USER'], os.environ['CAMERA_PASSWORD'], token)

server = GstRtspServer.RTSPServer(address=sys.argv[1], service=sys.argv[2])
server.set_auth(auth)
server.get_mount_points().add_factory('/small', factory)
server.attach(None)
print('port', server.get_bound_port(), flush=True)
GLib.MainLoop().run()
