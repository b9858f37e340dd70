// Joins the directory of employees, points and cameras to the controller.

import { forward } from "../../lib/bridge";
import { escapeHtml, html } from "../../lib/dom/html";
import { paint } from "../../lib/dom/paint";
import { expose, exposeLive, globals } from "../../lib/globals";
import { asRecord } from "../../lib/parse";
import { STORAGE_PREFIX } from "../../lib/settings";
import { elements, state } from "../state";

/**
 * Taken from what the module's `bind` returns, so the names that `directory` accepts are checked
 * against the module itself.
 */
type Directory = ReturnType<NonNullable<typeof TarkelWorkdayDirectoryFields>["bind"]>;

const DEFAULT_CAMERAS = [
  ...["A58", "A57", "A6000", "A65", "A3000", "A77", "A7"].map((model) => `Sony ${model}`),
  ...["1100D", "500D", "550D", "650D", "700D", "7D", "250D"].map((model) => `Canon ${model}`),
  "Nikon D5100",
  "Fujifilm XT-5",
];

/** A change to any of these can add, rename or dismiss an employee. */
const ROSTER_RESOURCES = ["employees", "candidates", "interviews"];

/** The cards are often drawn before the roster arrives. */
function onEmployeeDirectoryLoaded(): void {
  directory("hydrateEmployeeAvatars")();
}

function renderCameraOptions(): void {
  const options = directory("cameraOptions")().map((camera) => html`<option value="${camera}"></option>`);
  paint(elements.cameraOptionsList, html`${options}`);
}

/**
 * The freeze holds the set of members only: `state` and `elements` are passed by reference, so the
 * directory sees their later changes.
 */
const bridge = Object.freeze({
  ...forward("currentCity", "readJsonSafe"),
  renderCameraOptions,
  state,
  elements,
  escapeHtml,
  // Read at each use: merely asking for the storage throws where it is forbidden.
  get storage() {
    return localStorage;
  },
  getDefaultCameras: () => DEFAULT_CAMERAS,
  getCameraStorageKey: () => `${STORAGE_PREFIX}:camera-options`,
  request: (url: string, init: RequestInit) => globals.fetchScoped(url, init),
  // Worked out from `state` at each call, so the answer may turn from false to true once the
  // profile has arrived. A missing role counts as not allowed.
  employeeRosterAllowed: () =>
    Boolean(state.profile?.role) && state.profile?.role !== "employee" && !state.bootHalted && !state.portalMode,
  onEmployeeRosterInvalidated: () => globals.resetNavBadges(),
  onEmployeeDirectoryLoaded,
});

/**
 * Stays undefined while the directory module is absent from `globalThis`, so a bind that came too
 * early is tried again at the next use. Once set, it is kept, and later calls share one bound
 * directory.
 */
let bound: Directory | undefined;

function bindDirectory(): Directory | undefined {
  bound ??= globalThis.TarkelWorkdayDirectoryFields?.bind(bridge);
  return bound;
}

/**
 * Looks the operation up at the moment of use and throws by name when it is not there. The
 * operation is returned detached from its object, so it runs without that object as `this`.
 */
function directory<Name extends keyof Directory>(name: Name): Directory[Name] {
  const operation = bindDirectory()?.[name];
  if (!operation) throw new Error(`workday-directory-fields.${name} is unavailable`);
  return operation;
}

function onHiringDataChanged(event: Event): void {
  const { resources } = asRecord(event instanceof CustomEvent && event.detail);
  if (Array.isArray(resources) && ROSTER_RESOURCES.some((resource) => resources.includes(resource))) {
    // Goes to `bound` and not through `directory`: before the first bind there is no roster to
    // drop, and a change heard that early must not throw.
    bound?.invalidateEmployeeRoster();
  }
}

export function startDirectory(): void {
  // A bind that finds no module is no error here; `directory` tries again when an operation is
  // wanted.
  bindDirectory();
  addEventListener("tarkel:hiring-data-changed", onHiringDataChanged);
}

exposeLive("TarkelWorkdayDirectoryFieldsBridge", () => bridge);
// Each wrapper asks for its operation when it is called, so these can be exposed before the
// directory module is there.
expose({
  ensureDirectory: (request) => directory("ensureDirectory")(request),
  findEmployeeById: (id) => directory("findEmployeeById")(id),
  findEmployeeByName: (name) => directory("findEmployeeByName")(name),
  findEmployeeByIdentity: (text) => directory("findEmployeeByIdentity")(text),
  renderCameraOptions,
  normalizeCamera: (value) => directory("normalizeCamera")(value),
  rememberCamera: (value) => directory("rememberCamera")(value),
  mobileCameraField: (value) => directory("mobileCameraField")(value),
  mobileTextField: (...args) => directory("mobileTextField")(...args),
  mobileSelectField: (...args) => directory("mobileSelectField")(...args),
});
