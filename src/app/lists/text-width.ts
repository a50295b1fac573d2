const canvas = document.createElement('canvas').getContext('2d')!;
/** In tables digits stand in columns, and are a hair wider than in running text; hyphens are then as wide as they. */
const tabular = 1.01;
const widths = new Map<string, number>();

/**
 * How much room a text needs in a row, in pixels, in the heaviest type that rows have. All digits are as wide as a 0:
 * amounts of the same length are measured once.
 */
export function textWidth(text: string): number {
  const shape = text.replace(/[\d-]/g, '0');
  let width = widths.get(shape);
  if (width === undefined) {
    const { fontFamily, fontSize } = getComputedStyle(document.body);
    canvas.font = `600 ${fontSize} ${fontFamily}`;
    width = Math.ceil(canvas.measureText(shape).width * tabular);
    widths.set(shape, width);
  }
  return width;
}
