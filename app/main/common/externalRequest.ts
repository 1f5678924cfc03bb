/** Channel on which the main window gets what an external link asks for. */
export const EXTERNAL_REQUEST = 'EXTERNAL_REQUEST';
export const EXTERNAL_REQUEST_DOWNLOAD = 'EXTERNAL_REQUEST_DOWNLOAD';
export const EXTERNAL_REQUEST_PLAYVIDEO = 'EXTERNAL_REQUEST_PLAYVIDEO';
