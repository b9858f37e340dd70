/**
 * What was chosen for a form and is not in it yet: a photo takes seconds to be made smaller. It was chosen before the press
 * that saves the form, so the press waits for it.
 *
 *   holdForm(form, shrinkPicture(file, { side: 256 }).then(show));
 *
 * `bindFileIntake` does so with whatever its `take` promises.
 */
const works = new Map<Promise<unknown>, Element | null>();

/** Heard by the form, or its dialog: what was chosen is in it now, or has failed. */
export const FILES_TAKEN = "tarkel:files-taken";

/** `place` is the form, its dialog or something in them. */
export function holdForm(place: Element, work: unknown): void {
  const form = place.closest("dialog, form");
  const settled: Promise<unknown> = Promise.resolve(work)
    .catch(() => undefined)
    .finally(() => {
      works.delete(settled);
      form?.dispatchEvent(new Event(FILES_TAKEN, { bubbles: true }));
    });
  works.set(settled, form);
}

/** Nothing when all that was chosen is in the form. */
export function filesOnTheWay(form: Element): Promise<unknown> | undefined {
  const own = [...works].flatMap(([work, place]) => (place?.contains(form) ? work : []));
  return own.length ? Promise.all(own).then(() => filesOnTheWay(form)) : undefined;
}
