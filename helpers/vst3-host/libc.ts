import koffi from 'koffi';

const library = koffi.load('libc.so.6');

export const libc = {
  dlopen: library.func('void *dlopen(const char *file, int mode)'),
  dup: library.func('int dup(int)'),
  dup2: library.func('int dup2(int, int)'),
  poll: library.func('int poll(void *wishes, unsigned long count, int milliseconds)'),
  prctl: library.func('int prctl(int option, unsigned long value)'),
  /** Ends all threads at once, whatever a plug-in is doing in them. */
  exit: library.func('void _exit(int)'),
};
