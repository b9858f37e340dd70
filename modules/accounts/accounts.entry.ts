import { defineEntry } from "../../lib/define-entry";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { warnOfChange } from "./notice";
import { createSwitcher } from "./switcher";
import "./accounts.css";

export default defineEntry({
  startsFor: ["manager", "recruiter", "photographer"],
  mount(host) {
    const switcher = createSwitcher(host);
    warnOfChange(host.signal);
    return {
      // The profile menu of somebody who works in hiring alone has no place for it.
      start: () => (isHiringOnly(host.state.profile) ? undefined : switcher.start()),
    };
  },
});
