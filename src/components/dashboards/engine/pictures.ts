/** Address of a picture of the bundle. */
export const getSVGImage = (name: string): string => `angplugin/assets/images/svg/${encodeURIComponent(name)}`;

/** Address of a picture that metadata name: a bare file name is one of the bundle. */
export const pictureOf = (image: string): string => (!image || /[/:]/.test(image) ? image : getSVGImage(image));
