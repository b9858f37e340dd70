/** One connection to a database of this device, opened at the first use and again after it was lost. */
export function deviceDatabase(
  name: string,
  createStores: (database: IDBDatabase) => void,
  onBlocked?: () => void,
): { connect(): Promise<IDBDatabase>; forget(): void } {
  let connection: Promise<IDBDatabase> | undefined;

  function forget(): void {
    connection = undefined;
  }

  function open(): Promise<IDBDatabase> {
    return new Promise((resolve, reject) => {
      const request = indexedDB.open(name, 1);
      request.onupgradeneeded = () => createStores(request.result);
      request.onblocked = () => {
        onBlocked?.();
        reject(new Error("Хранилище недоступно"));
      };
      request.onerror = () => reject(request.error);
      request.onsuccess = () => {
        const database = request.result;
        database.onclose = database.onversionchange = () => {
          database.close();
          forget();
        };
        resolve(database);
      };
    });
  }

  return {
    connect() {
      connection ??= open();
      return connection;
    },
    /** After a failure, so that the next use opens it anew. */
    forget,
  };
}
