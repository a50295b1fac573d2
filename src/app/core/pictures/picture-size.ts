interface Size {
  width: number;
  height: number;
}

/** Documents show logos and signatures small; anything larger would only make them slow to open. */
export const largest: Size = { width: 640, height: 480 };
const smallest: Size = { width: 160, height: 120 };

export const isTooLarge = ({ width, height }: Size): boolean => width > largest.width || height > largest.height;

/** The size in which a cut-out is kept: its own proportions, neither too small to print nor larger than needed. */
export function keptSize({ width, height }: Size): Size {
  const grow = Math.max(1, smallest.width / width, smallest.height / height);
  const scale = Math.min(grow, largest.width / width, largest.height / height);
  return { width: Math.round(width * scale), height: Math.round(height * scale) };
}
