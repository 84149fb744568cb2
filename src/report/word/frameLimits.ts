/** Of key images in one document. */
export const MOST_FRAMES = 12;
/** In inches: two pictures with their captions fit a page. */
export const FRAME_ROOM = { width: 5.1, height: 4.7 };

const JPEG_ADDRESS = /^data:image\/jpeg;base64,[A-Za-z0-9+/=]+$/;

export const isJpegAddress = (image: unknown): image is string => typeof image === 'string' && JPEG_ADDRESS.test(image);
