/** A passkey belongs to a host name: browsers refuse one for a bare address such as 127.0.0.1. */
export function hostTakesPasskeys(hostname: string): boolean {
  return !/^[\d.]+$|^\[/.test(hostname);
}
