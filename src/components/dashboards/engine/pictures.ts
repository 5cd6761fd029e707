/** Address of a picture of the bundle. */
export const getSVGImage = (name: string): string => `angplugin/assets/images/svg/${encodeURIComponent(name)}`;

/** Address of a picture that metadata name: a bare file name is one of the bundle. */
export const pictureOf = (image: string): string => (!image || /[/:]/.test(image) ? image : getSVGImage(image));

const videoTypes = ['mp4', 'avi', 'flv', 'swf', 'mpg', 'mpeg', 'mkv'];

/** Address of the picture that stands for a type of file, "PDF " for instance. Some types have none. */
export function previewOfType(fileType: string): string {
  const type = fileType.trim().toLowerCase();
  return getSVGImage(`${videoTypes.includes(type) ? 'video' : type}-preview.svg`);
}
