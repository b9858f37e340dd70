/**
 * For a screen that is painted from several reads: replies that come close upon another are shown by one paint.
 *
 *   const painter = mergePaints(paint);
 *   createRead(host, { …, onNews: painter.soon });
 *   await Promise.all(reads.map((read) => read.load(visit)));
 *   painter.settle();
 *
 * For that moment the data are newer than the page. A write must go by what its control shows, such as `aria-checked`.
 */
interface MergedPaint {
  /** A read has brought news. */
  soon(): void;
  /** The person has acted, or what is on screen may stay no longer: another city's figures, for one. */
  now(): void;
  /** Shows what is still to come, so that whoever waits for a read finds its news on screen. */
  settle(): void;
}

const MERGED_MS = 50;

export function mergePaints(paint: () => void): MergedPaint {
  let next: ReturnType<typeof setTimeout> | undefined;

  function now(): void {
    clearTimeout(next);
    next = undefined;
    paint();
  }

  return {
    soon() {
      next ??= setTimeout(now, MERGED_MS);
    },
    now,
    settle() {
      if (next !== undefined) now();
    },
  };
}
