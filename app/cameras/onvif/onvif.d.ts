// What the library has beyond its own declarations.
import 'onvif';

declare module 'onvif' {
  interface Cam {
    /** The start of every request, with the login in it. */
    _envelopeHeader(this: Cam, isOpen?: boolean): string;
  }
}
