// The course's editor: every change of the catalogue overtakes all its forms.
import type { AcademyCatalogue } from "../../contracts/academy";
import { newClientKey } from "../../lib/net/client-key";
import type { InProcessServer } from "../../server/in-process";
import { mountScreen } from "../support/mount-screen";
import { type SharedForms, testSharedForms } from "./colleague";
import { press, pressTab } from "./hands";

/**
 * Asks the server anew on each call, so callers see the catalogue as it stands at that moment.
 */
async function catalogueOf(server: InProcessServer): Promise<AcademyCatalogue> {
  return (await server.api("owner").get<AcademyCatalogue>("/api/academy/admin/content")).body;
}

/**
 * Plays the colleague. The catalogue is read right before the post, so `expectedCurrent` matches
 * the server's state even after earlier changes. The change is spread over the first module's
 * fields, while the protocol fields come last and cannot be overridden by it. Each call makes a
 * new `clientKey`, so two changes never share one.
 */
const changeModule = (change: object) => async (server: InProcessServer) => {
  const { modules, offlineOperations, offlineCurrent } = await catalogueOf(server);
  return server.api("owner").post("/api/academy/admin/module", {
    ...modules[0],
    ...change,
    offlineProtocol: 3,
    offlineOperation: "academy.admin.module",
    entityKey: "academy-admin:content",
    expectedActor: offlineOperations.actor,
    expectedCity: "global",
    expectedCurrent: offlineCurrent,
    clientKey: `op:${newClientKey()}`,
  });
};

const FORMS: SharedForms = {
  "a module of the course": {
    // Opens the editor on the tab itself, so the form holds the catalogue as it was before the
    // colleague's change.
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await pressTab("#academyTabBtn");
      await press('[aria-label="Изменить"][data-acadm-module]');
      return mounted;
    },
    field: "[data-acadm-form] [name=title]",
    mine: { text: "Моё название", held: "Моё название" },
    save: () => press("[data-acadm-form] [type=submit]"),
    // The order matters: first the title, which this form types and `same` changes, then the code,
    // which `other` changes. With an empty catalogue both are undefined.
    async held(server) {
      const [module] = (await catalogueOf(server)).modules;
      return [module?.title, module?.code];
    },
    same: {
      change: changeModule({ title: "Название коллеги" }),
      held: "Название коллеги",
      shown: "Коллега: Название коллеги",
    },
    other: { change: changeModule({ code: "basics" }), held: "basics" },
    gone: { change: changeModule({ delete: true }), said: /Этой записи больше нет в каталоге/ },
  },
};

testSharedForms(FORMS);
