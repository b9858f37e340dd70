// The home board's one record, put together from the single reads.
import { activeGalleries } from "../../galleries/store";
import { sha256Of } from "../../ground/bytes";
import { isClosed, isReturned, tasksOfEmployee } from "../../tasks/records";
import { isOverdue } from "../../tasks/views";
import { ownAddonSales } from "../addon-sales";
import type { Cabinet } from "../photographer";
import { earningsLive } from "./earnings";
import { homeShift, menteesOf, presentDay } from "./shift";
import { weekStats } from "./week";

type Sections = Readonly<Record<string, (cabinet: Cabinet) => unknown>>;

const LIVE_SECTIONS: Sections = {
  earnings: ({ city, employee }) => earningsLive(presentDay(city), employee),
  mentees: ({ city, employee }) => ({ items: menteesOf(presentDay(city), employee) }),
  addon({ city, employee }) {
    const { can_sell, reason } = ownAddonSales(presentDay(city), employee);
    return { can_sell, reason };
  },
  tasks({ city, employee }) {
    const open = tasksOfEmployee(city.world, employee.id).filter((task) => !isClosed(task));
    return {
      tasks: open.map((task) => ({
        id: task.id,
        status: task.status,
        title: task.title,
        overdue: isOverdue(task),
        returned: isReturned(task),
      })),
    };
  },
};

const FULL_SECTIONS: Sections = {
  ...LIVE_SECTIONS,
  profile: ({ city, employee }) => ({ id: employee.id, full_name: employee.fullName, city: city.code }),
  week: ({ city, employee }) => weekStats(city, employee),
  galleries: (cabinet) => ({ galleries: activeGalleries(cabinet) }),
};

/** A section that fails is named and left out, never sent as zeros. Without the shift there is no board. */
export function homeReply(cabinet: Cabinet, mode: "full" | "live") {
  const sections: Record<string, unknown> = { shift: homeShift(presentDay(cabinet.city), cabinet.employee) };
  const sectionErrors: Record<string, string> = {};
  for (const [name, readSection] of Object.entries(mode === "full" ? FULL_SECTIONS : LIVE_SECTIONS)) {
    try {
      sections[name] = readSection(cabinet);
    } catch (error) {
      console.error(`[home] the section "${name}" failed`, error);
      sectionErrors[name] = "Не удалось загрузить";
    }
  }
  const revision = sha256Of(JSON.stringify(sections)).slice(0, 16);
  return { ok: true as const, mode, revision, sectionErrors, ...sections };
}
