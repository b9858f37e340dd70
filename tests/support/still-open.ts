// Faults of the layout that stand today, by screen and tab, with the windows in which they show. The list only gets
// shorter: the sweep fails on a fault that is not named here, and on an entry that no longer occurs.
export const STILL_OPEN: Record<string, Record<string, string>> = {
  "regional Сводные": {
    ".is-today is out of sight":
      "1280x720 1280x720-folded 1366x768 1366x768-folded 1440x900 1440x900-folded 1536x864 1536x864-folded 390x844 844x390",
  },
};
