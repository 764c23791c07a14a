/** The pictures that a tool gave back, as windows show them. */
const TOOL_IMAGES = 4;
const TOOL_IMAGE_URL_LENGTH = 3_000_000;

/** Nothing but pixels: a drawing such as SVG could bring scripts and links. */
const IMAGE_DATA = /^data:image\/(?:png|jpeg|gif|webp);base64,[A-Za-z0-9+/]+={0,2}$/;

interface Attachment {
  readonly mime: string;
  readonly url: string;
}

export function toolImages(attachments: readonly Attachment[] = []): readonly string[] {
  return attachments
    .filter(({ mime, url }) => mime.startsWith('image/') && url.length <= TOOL_IMAGE_URL_LENGTH)
    .map(({ url }) => url)
    .filter(url => IMAGE_DATA.test(url))
    .slice(0, TOOL_IMAGES);
}
