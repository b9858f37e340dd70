// The one owner of the current city's employees, points and cameras, for the workday and every other screen.
import { employeeById, employeeByIdentity, employeeByName } from "../../lib/domain/roster";
import { expose } from "../../lib/globals";
import { asRecord } from "../../lib/parse";
import { state } from "../state";
import { rememberCamera, renderCameraOptions } from "./cameras";
import { ensureDirectory, invalidateEmployeeRoster } from "./roster";

/** A change to any of these can add, rename or dismiss an employee. */
const ROSTER_RESOURCES = ["employees", "candidates", "interviews"];

addEventListener("tarkel:hiring-data-changed", (event) => {
  const { resources } = asRecord(event instanceof CustomEvent && event.detail);
  if (Array.isArray(resources) && ROSTER_RESOURCES.some((resource) => resources.includes(resource)))
    invalidateEmployeeRoster();
});

expose({
  ensureDirectory,
  invalidateEmployeeRoster,
  findEmployeeById: (id) => employeeById(state.empDir, id),
  findEmployeeByName: (name) => employeeByName(state.empDir, name),
  findEmployeeByIdentity: (text) => employeeByIdentity(state.empDir, text),
  renderCameraOptions,
  rememberCamera,
});
