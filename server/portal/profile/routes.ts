/*
 * Ties the card's reads, saves and photo to their routes and adds those of the sessions. Both
 * writes change the card through its audit trail and answer with the profile as it stands
 * afterwards.
 */
import { ownReceipt } from "../../ground/offline/receipts";
import { recordById } from "../../ground/records";
import { read, write } from "../../ground/route";
import { photoOf, photoResponse, readPhoto } from "../../team/photos";
import { cabinetRead, cabinetWrite } from "../photographer";
import { cardTrail, contactsOf, demandSameContacts, offlineGrants, ownCardEntity, profileReply } from "./card";
import { saveContacts } from "./contacts";
import { sessionRoutes } from "./sessions";

export const profileRoutes = [
  read("GET /api/my/profile", {
    ...cabinetRead,
    // A preview gets the profile without the offline grants, as spreading false adds nothing.
    reply: (call, cabinet) => ({
      ...profileReply(call, cabinet),
      ...(!cabinet.isPreview && offlineGrants(call, cabinet)),
    }),
  }),
  write("POST /api/my/profile", {
    ...cabinetWrite,
    offline: [
      { ...ownCardEntity, name: "employee.self-profile" },
      {
        protocol: 1,
        name: "profile.contacts",
        entityKey: ownCardEntity.entityKey,
        // Narrower than the entity's own baseline under the same key: a new phone or photo does
        // not put a queued change of contacts in conflict.
        baseline: ({ employee }) => contactsOf(employee),
        conflictCode: ownCardEntity.conflictCode,
        receipt: ownReceipt(),
      },
    ],
    guard: demandSameContacts,
    apply(call, cabinet) {
      saveContacts(call, cabinet);
      return profileReply(call, cabinet);
    },
  }),
  // With `id` a colleague's, of any city: the network's boards show them all.
  read("GET /api/my/avatar", {
    ...cabinetRead,
    // Without an id it is the cabinet's own photographer, which in a preview is the one being
    // looked at.
    reply: (call, { employee }) =>
      photoResponse(
        call.input.id ? recordById(call, ({ employees }) => employees, "Сотрудник не найден").record : employee,
      ),
  }),
  write("POST /api/my/avatar", {
    ...cabinetWrite,
    offline: { ...ownCardEntity, name: "employee.self-avatar" },
    // An explicit null means removal: it gives undefined, and apply then stores undefined in place
    // of the photo. Any other value, even an absent one, goes to readPhoto.
    prepare: async ({ input: { avatar } }) => (avatar === null ? undefined : readPhoto(avatar)),
    apply(call, cabinet, picture) {
      cardTrail.changed(call, cabinet, { action: "employee.update" }, () => {
        cabinet.employee.photo = picture && photoOf(call.world, picture);
      });
      return profileReply(call, cabinet);
    },
  }),
  ...sessionRoutes,
];
