/** Where the build puts the recognition engine. The service worker keeps nothing of it. */
export const OCR_FOLDER = "/vendor/ocr";
