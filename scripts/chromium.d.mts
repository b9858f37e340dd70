/**
 * Types the plain JavaScript module; without a browser the path is undefined.
 */
export function launchOptions(): { executablePath: string | undefined; args: string[] };
