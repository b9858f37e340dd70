// The one owner of the current city's employees, points and cameras, for the workday and every other screen.
import type { DirectoryRequest, RosterReadOptions } from "../../contracts/directory";
import { employeeById, employeeByIdentity, employeeByName } from "../../lib/domain/roster";
import { publish } from "../../lib/publish";
import { hydrateAvatars } from "./avatars";
import { type DirectoryBridge, REQUIRED_MEMBERS } from "./bridge";
import { cameraOptions, normalizeCamera, rememberCamera } from "./cameras";
import { mobileCameraField, mobileSelectField, mobileTextField } from "./fields";
import { createRoster } from "./roster";

let binding: { bridge: DirectoryBridge; roster: ReturnType<typeof createRoster> } | undefined;

function bound() {
  if (!binding) throw new Error("workday-directory-fields is not bound");
  return binding;
}

function employees() {
  return bound().bridge.state.empDir;
}

const operations = {
  requiredDependencies: REQUIRED_MEMBERS,
  invalidateEmployeeRoster: (options?: { clear?: boolean }) => binding?.roster.invalidateEmployeeRoster(options),
  employeeRosterContext: () => bound().roster.employeeRosterContext(),
  readEmployeeRoster: (options?: RosterReadOptions) => bound().roster.readEmployeeRoster(options),
  ensureDirectory: (request?: DirectoryRequest) => bound().roster.ensureDirectory(request),
  findEmployeeById: (id: string | number | null | undefined) => employeeById(employees(), id),
  findEmployeeByName: (name: string | null | undefined) => employeeByName(employees(), name),
  findEmployeeByIdentity: (typed: string | null | undefined) => employeeByIdentity(employees(), typed),
  hydrateEmployeeAvatars: () => hydrateAvatars(bound().bridge.state),
  cameraOptions: () => cameraOptions(bound().bridge),
  rememberCamera: (value: unknown) => rememberCamera(bound().bridge, value),
  normalizeCamera,
  mobileCameraField,
  mobileTextField,
  mobileSelectField,
};

function bind(bridge: DirectoryBridge): typeof operations {
  const missing = REQUIRED_MEMBERS.find((name) => !(name in bridge));
  if (missing) throw new Error(`workday-directory-fields missing dependency ${missing}`);
  if (binding?.bridge.state !== bridge.state) {
    binding?.roster.invalidateEmployeeRoster();
    binding = { bridge, roster: createRoster(bridge) };
  }
  return workdayDirectoryFields;
}

export const workdayDirectoryFields = publish("TarkelWorkdayDirectoryFields", { ...operations, bind });

declare global {
  var TarkelWorkdayDirectoryFields: typeof workdayDirectoryFields | undefined;
}
