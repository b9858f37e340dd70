/** A file's content as text for a JSON body. */

/** Rejects with a text for the person: a chosen file can be gone, or be a cloud's placeholder, when it is read. */
export function readDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = reader.onabort = () => reject(new Error("Не удалось прочитать файл"));
    reader.readAsDataURL(file);
  });
}

export async function readBase64(file: Blob): Promise<string> {
  const address = await readDataUrl(file);
  // A media type may hold a comma of its own; base64 never does.
  return address.slice(address.lastIndexOf(",") + 1);
}
