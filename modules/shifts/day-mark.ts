// Whether the person in the booking's form can come that day, as they have marked it in their cabinet.
import type { Host } from "../../contracts/host";
import { html } from "../../lib/dom/html";
import { paint } from "../../lib/dom/paint";
import { withQuery } from "../../lib/net/api";
import { asRecords, asText } from "../../lib/parse";
import { AVAIL_LABEL } from "../../lib/screen/availability-mark";
import { createRead } from "../../lib/screen/read";

export function createDayMark(host: Host, place: HTMLElement) {
  // The pair being asked about. `url` and `parse` read it when they run, so it must be set before
  // `load`.
  let about = { employeeId: "", date: "" };
  const read = createRead<{ status: string; note: string }>(host, {
    url: () =>
      about.employeeId
        ? withQuery("/api/my/availability", { from: about.date, to: about.date, as: about.employeeId })
        : undefined,
    parse(reply) {
      // A reply without an entry for this day yields no mark, and both texts are then made from
      // undefined.
      const mark = asRecords(reply.days).find(({ day }) => day === about.date);
      return { status: asText(mark?.status), note: asText(mark?.note) };
    },
    onNews: show,
    failure: "Не удалось узнать, отмечен ли этот день",
  });

  function show(): void {
    const { data, status } = read;
    const label = AVAIL_LABEL[data?.status ?? ""];
    // A failure is told only while there is no data; a mark already read stays on screen.
    const isUnknown = !data && status.failure;
    // A day whose status has no label keeps the place hidden, unless the read failed.
    place.hidden = !label && !isUnknown;
    paint(
      place,
      label
        ? html`<span>Отметка на этот день</span> ${label}${data?.note && html` <span data-i18n-skip>${data.note}</span>`}`
        : html`${isUnknown && "Не удалось узнать, отмечен ли этот день"}`,
    );
  }

  return {
    /** Of nobody without an id. */
    of(employeeId: string, date: string): void {
      // Repeated calls for the same person and day start no further read.
      if (about.employeeId === employeeId && about.date === date) return;
      about = { employeeId, date };
      // Repaints from what `read` holds at this moment, without waiting for the load that follows.
      show();
      void read.load();
    },
  };
}
