/** Drawings as images: in an image nothing runs, and nothing is loaded. */

export function svgAddress(svg: string): string {
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
}

/** An image takes its size from attributes, where the renderer writes only how wide it may be. */
export function sizeSvgFromViewBox(svg: string): string {
  return svg.replace(/<svg\b[^>]*>/, tag => {
    const [, box = ''] = /\sviewBox="([^"]*)"/.exec(tag) ?? [];
    const bare = tag.replace(/\s(?:style|width|height)="[^"]*"/g, '');
    const [, , width = NaN, height = NaN, ...rest] = box
      .trim()
      .split(/[\s,]+/)
      .map(Number);
    if (!Number.isFinite(width) || !Number.isFinite(height) || rest.length > 0) return bare;
    return bare.replace('<svg', `<svg width="${Math.ceil(width)}" height="${Math.ceil(height)}"`);
  });
}
