/** The page's own file dialog, for files that go elsewhere: to another computer, or to a host. */
export function pickLocalFiles(imagesOnly = false): Promise<readonly File[]> {
  const { promise, resolve } = Promise.withResolvers<readonly File[]>();
  const input = document.createElement('input');
  input.type = 'file';
  input.multiple = true;
  if (imagesOnly) input.accept = 'image/*';
  input.addEventListener('change', () => resolve([...(input.files ?? [])]));
  input.addEventListener('cancel', () => resolve([]));
  input.click();
  return promise;
}
