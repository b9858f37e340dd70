import { state } from "../page";

function forgetChecks(): void {
  state._checksSig = "";
  state._dayChecksData = { items: [], events: [], total: 0 };
  state._dayChecksFuzzy = [];
  state._dayChecksByName = new Map();
  state._dayChecksByEmpId = new Map();
  state._dayChecksItemsByName = new Map();
  state._dayChecksItemsByEmpId = new Map();
}

/** Checks that still belong to the day on screen stay as a preview until the next read replaces them. */
export function clearWorkdayChecks(): void {
  const previous = state._workdayChecksReadStatus;
  const survives = previous?.previewCurrent() === true && previous.data === state._dayChecksData;
  // Only the test is kept: holding the old record would chain every record of the evening together.
  const stillOwned = survives ? previous.previewCurrent : () => false;
  state._workdayChecksReadStatus = {
    status: "pending",
    preview: survives,
    data: survives ? previous.data : null,
    current: () => false,
    previewCurrent: stillOwned,
  };
  state._betaChecksFeedSig = "";
  if (!survives) forgetChecks();
}
