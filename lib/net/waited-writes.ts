/**
 * The writes of this page that have really waited on the device. The outbox tells of their arrival in words of its own; a
 * press that went out at once ends in those of its action. So a person hears of each write's end once.
 */
const waited = new Set<string>();

export function noteWaited(key: string): void {
  waited.add(key);
}

export const hasWaited = (key: string) => waited.has(key);
