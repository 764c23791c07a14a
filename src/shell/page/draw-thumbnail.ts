/**
 * Runs in the thumbnails' own page, and so must stand on its own. Gives a data address, or null for
 * what is no image.
 */
export async function drawThumbnail(file: File, height: number): Promise<string | null> {
  const mostPoints = 250_000_000;
  const image = new Image();
  image.src = URL.createObjectURL(file);
  const opened = await new Promise<boolean>(resolve => {
    image.onload = () => resolve(true);
    image.onerror = () => resolve(false);
  });
  const points = image.naturalWidth * image.naturalHeight;
  if (!opened || points === 0 || points > mostPoints) return null;
  const scale = Math.min(1, height / image.naturalHeight, (2 * height) / image.naturalWidth);
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(image.naturalWidth * scale));
  canvas.height = Math.max(1, Math.round(image.naturalHeight * scale));
  const context = canvas.getContext('2d');
  if (!context) return null;
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/png');
}
