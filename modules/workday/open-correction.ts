// The check that is being corrected in its line. Whoever leaves the day is asked about it first, as about all that is half typed.

interface OpenCorrection {
  /** Takes what has been typed for the new sum. False when its line has left the page. */
  finish(): boolean;
  over: Promise<unknown>;
}

let open: OpenCorrection | undefined;

export function holdCorrection(correction: OpenCorrection): void {
  open = correction;
  void correction.over.finally(() => {
    if (open === correction) open = undefined;
  });
}

export async function finishCorrection(): Promise<void> {
  if (open?.finish()) await open.over;
}
