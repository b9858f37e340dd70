// Who has the tab «Найм» is said by the city's catalogue of sources, and by no right of the profile.
import type { Host } from "../../contracts/host";
import { findElements } from "../../lib/dom/elements";
import { withQuery } from "../../lib/net/api";
import { createRead } from "../../lib/screen/read";

/** While no catalogue has come, also of the next city, the tab stays as it is. */
export function createHiringTab(host: Host) {
  const { hiringSourcesTabBtn } = findElements({ hiringSourcesTabBtn: "button" });
  const isStaff = () => host.state.profile && host.state.profile.role !== "employee";
  const city = () => (isStaff() ? host.city.code() : "");
  return createRead<{ canEdit: boolean }>(host, {
    url: () => (city() ? withQuery("/api/hiring/sources", { city: city(), includeDisabled: "1" }) : undefined),
    parse: ({ canEdit }) => ({ canEdit: canEdit === true }),
    paint(catalogue) {
      if (catalogue) hiringSourcesTabBtn.hidden = !catalogue.canEdit;
    },
    failure: "Не удалось загрузить каталог",
  });
}
