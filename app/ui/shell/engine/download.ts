/** Hands a text to the browser as a file to be kept. Nobody hears whether it was. */
export function downloadJson(text: string, fileName: string, page: Window = window): void {
  const { document, URL, setTimeout } = page as Window & typeof globalThis;
  const address = URL.createObjectURL(new Blob([text], { type: 'application/json' }));
  const link = document.createElement('a');
  link.href = address;
  link.download = fileName;
  link.click();
  setTimeout(() => URL.revokeObjectURL(address), 1000);
}
