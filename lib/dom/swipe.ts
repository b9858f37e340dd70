// What counts as a swipe, for the menu and for the hiring screens alike.
export const LOCK_AFTER_PX = 8;
export const HORIZONTAL_DOMINANCE = 1.3;
export const SHORTEST_PX = 52;
export const LONGEST_MS = 800;
