/** Fills an empty window with a screen's number and name. The name is anybody's text: it never passes for markup. */
export function writeIdentification(page: Document, number: number, name: string): void {
  const line = (text: string, style: string) => {
    const element = page.createElement('div');
    element.textContent = text;
    element.style.cssText = style;
    return element;
  };
  const column = page.createElement('main');
  column.setAttribute('aria-label', 'Screen identification');
  column.style.cssText = 'display: grid; place-content: center; height: 100vh; text-align: center';
  column.append(line(String(number), 'font-size: 180px; font-weight: 700'), line(name, 'font-size: 40px'));
  page.title = `Screen ${number} - ${name}`;
  page.body.style.cssText = 'margin: 0; background: #080a0d; color: #fff; font-family: Arial, sans-serif';
  page.body.replaceChildren(column);
}
