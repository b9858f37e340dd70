import type { Host } from "../../contracts/host";
import type { SignedInProfile } from "../../contracts/profile";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";

export interface CityRights {
  /** Shares, titles, rents and chats of one's own cities. */
  edits: boolean;
  managesTeams: boolean;
  archives: boolean;
}

export function rightsOf(profile: SignedInProfile | null): CityRights {
  const writes = !isReadOnlyProfile(profile ?? {});
  return {
    edits: writes && profile?.is_admin === true,
    managesTeams: writes && profile?.can_manage_users === true,
    archives: writes && profile?.can_approve === true,
  };
}

/** Teams, the template and new cities. Asked before their first request: a refused one would erase the saved reads. */
export function mayManageTeams(host: Host): boolean {
  const { managesTeams } = rightsOf(host.state.profile);
  if (!managesTeams) host.toast("Команды, шаблон и новые города ведёт главный администратор", "warn");
  return managesTeams;
}
