import { MEGABYTE, PICTURE_TYPES, readUpload } from "../../ground/files";
import { ownReceipt } from "../../ground/offline/receipts";
import { newId, recordById } from "../../ground/records";
import { read, write } from "../../ground/route";
import { photoResponse } from "../../team/photos";
import { cabinetRead, cabinetWrite } from "../photographer";
import { autumnRoutes } from "./autumn";
import { cardTrail, contactsOf, offlineGrants, ownCardEntity, profileReply } from "./card";
import { saveContacts } from "./contacts";
import { sessionRoutes } from "./sessions";

const PHOTO_RULES = {
  maxBytes: MEGABYTE,
  only: { types: PICTURE_TYPES, refusal: "Нужно фото в формате JPEG, PNG или WebP" },
};

export const profileRoutes = [
  read("GET /api/my/profile", {
    ...cabinetRead,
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
        baseline: ({ employee }) => contactsOf(employee),
        conflictCode: ownCardEntity.conflictCode,
        receipt: ownReceipt(),
      },
    ],
    apply(call, cabinet) {
      saveContacts(call, cabinet);
      return profileReply(call, cabinet);
    },
  }),
  // With `id` a colleague's, of any city: the network's boards show them all.
  read("GET /api/my/avatar", {
    ...cabinetRead,
    reply: (call, { employee }) =>
      photoResponse(
        call.input.id ? recordById(call, ({ employees }) => employees, "Сотрудник не найден").record : employee,
      ),
  }),
  write("POST /api/my/avatar", {
    ...cabinetWrite,
    offline: { ...ownCardEntity, name: "employee.self-avatar" },
    prepare: async ({ input: { avatar } }) => (avatar === null ? undefined : readUpload("", avatar, PHOTO_RULES)),
    apply(call, cabinet, picture) {
      cardTrail.changed(call, cabinet, { action: "employee.update" }, () => {
        cabinet.employee.photo = picture && {
          type: picture.type,
          content: picture.content,
          version: Number(newId(call.world)),
        };
      });
      return profileReply(call, cabinet);
    },
  }),
  ...autumnRoutes,
  ...sessionRoutes,
];
