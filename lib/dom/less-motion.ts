/** Asked for by the person's own setting or by the device's. */
export function gamifReduceMotion(): boolean {
  return (
    document.documentElement.classList.contains("less-motion") || matchMedia("(prefers-reduced-motion: reduce)").matches
  );
}
