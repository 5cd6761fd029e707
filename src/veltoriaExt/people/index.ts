export { CommentsPlugin } from './comments.ts';
export { VeltoSharePlugin } from './share.ts';
export { VeltoUsagePlugin } from './usage.ts';
export { userPictureAddress } from './requests.ts';
