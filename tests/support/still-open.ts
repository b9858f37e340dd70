// Faults of the layout that stand today, by screen and tab, with the windows in which they show. The list only gets
// shorter: the sweep fails on a fault that is not named here, and on an entry that no longer occurs.
export const STILL_OPEN: Record<string, Record<string, string>> = {};
