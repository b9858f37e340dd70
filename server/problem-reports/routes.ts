/*
 * Takes a problem report from a signed-in person, stores it and notifies those who manage users.
 * The pictures are read first, in `prepare`; `apply` then checks the message, stores the files and
 * the report, and sends the notice. A refusal in either step leaves no report stored.
 */
import { asText } from "../../lib/parse";
import { readText } from "../ground/fields";
import { MEGABYTE, readUpload, type StoredFile, storeFile } from "../ground/files";
import { Refusal } from "../ground/http";
import { notify } from "../ground/notifications";
import { newId, worldRecords } from "../ground/records";
import { isSignedIn, managesUsers, noCity } from "../ground/rights";
import { write } from "../ground/route";

interface ProblemReport {
  id: string;
  authorId: number;
  createdAt: number;
  message: string;
  route: string;
  appVersion: string;
  city: string;
  shots: StoredFile[];
}

const SHOTS_MAX = 4;
const SHOT_RULES = {
  maxBytes: 15 * MEGABYTE,
  only: {
    types: ["image/jpeg", "image/png", "image/webp", "image/gif", "image/avif", "image/heic"],
    refusal: "Скриншот должен быть картинкой",
  },
};

/** Oldest first. */
export const problemReports = worldRecords("problem-reports.problemReports", (): ProblemReport[] => []);

export const routes = [
  write("POST /api/my/bug-report", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    prepare({ body }) {
      const shots: unknown[] = Array.isArray(body.shots) ? body.shots : [];
      // Counted before the pictures are read, so a fifth one costs no reading of the other four.
      if (shots.length > SHOTS_MAX) throw new Refusal(422, `Максимум ${SHOTS_MAX} скриншота`);
      return Promise.all(shots.map((shot, place) => readUpload(`screenshot-${place + 1}`, shot, SHOT_RULES)));
    },
    apply(call, _found, uploads) {
      const { world, account, body } = call;
      const message = readText(body.message, "Описание", 5000).trim();
      // Measured after trimming, and before storeFile below, so a message that is too short leaves
      // no files behind.
      if (message.length < 5) throw new Refusal(422, "Опиши проблему подробнее");
      // These texts only describe where the problem arose, so a long one is cut to 200 characters
      // and does not stop the report.
      const short = (text: unknown) => asText(text).slice(0, 200);
      const route = short(body.route);
      const shots = uploads.map((upload) => storeFile(world, upload));
      const facts = { message, route, appVersion: short(body.appVersion), city: short(body.city), shots };
      // The author is kept by id; the name goes into the notice alone. Adding at the end keeps the
      // oldest first.
      problemReports(world).push({ id: newId(world), authorId: account.id, createdAt: world.now(), ...facts });
      // Carries the first 300 characters and the number of pictures; the whole message, up to
      // 5000, stays in the report.
      notify(call, {
        kind: "problem_report",
        values: { author: account.fullName, place: route, count: shots.length, text: message.slice(0, 300) },
        city: null,
        // No screen lists the reports.
        route: "",
        audience: managesUsers,
      });
      return { ok: true };
    },
  }),
];
