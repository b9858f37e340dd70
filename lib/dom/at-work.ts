/** Whether somebody's pointer or focus is in the list: then nothing may move in it that they have not moved themselves. */
export function isAtWork(list: Element): boolean {
  return list.matches(":hover") || list.contains(document.activeElement);
}
