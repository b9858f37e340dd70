/*
 * Plays a form's life against `createDrafts` without a page: `shown` stands for a read from the
 * server, `type` for a keystroke, `sending` and then `settle` for a save. The checks are about
 * which fields stay typed and under which revision the next save would go out.
 */
import { expect, test } from "vitest";
import { createDrafts, type Drafts } from "./drafts";

const KEY = "shift:1";
const stored = (revision: number, values: Partial<Record<"camera" | "revenue", string>> = {}) => ({
  revision,
  values: { camera: "A1", revenue: "5000", ...values },
});

function typing(name: string, value: string) {
  const drafts = createDrafts();
  // `type` does nothing for a form that was not shown yet, so this has to come first.
  drafts.shown(KEY, stored(1));
  drafts.type(KEY, name, value);
  return drafts;
}

test("what is typed stays in its field, and the others follow the server under its newest revision", () => {
  const drafts = typing("camera", "B2");
  const form = {
    values: { camera: "B2", revenue: "6200" },
    revision: 2,
    typed: ["camera"],
    isOvertaken: false,
    theirs: {},
  };
  expect(drafts.shown(KEY, stored(2, { revenue: "6200" }))).toEqual(form);
  expect(drafts.read(KEY)).toEqual(form);
});

const read = (drafts: Drafts) => drafts.read(KEY) ?? expect.unreachable();

test("a colleague's change of a typed field keeps the old revision until the person has seen the conflict", () => {
  const drafts = typing("revenue", "7000");
  // The person saw 5000 and the server now holds 5500, so the form stays at revision 1 and a save
  // from it can be refused.
  drafts.shown(KEY, stored(2, { revenue: "5500" }));
  // Typing on is no consent, and neither is a later change elsewhere.
  drafts.type(KEY, "revenue", "7100");
  const conflict = {
    revision: 1,
    isOvertaken: true,
    values: { camera: "C3", revenue: "7100" },
    theirs: { revenue: "5500" },
  };
  expect(drafts.shown(KEY, stored(3, { camera: "C3", revenue: "5500" }))).toMatchObject(conflict);

  drafts.sending(KEY, read(drafts), { camera: "C3", revenue: "7100" });
  // The conflict marks the stored record as seen, which lifts the revision to 3. `theirs` remains,
  // as it is measured from the 5000 stored when the typing began.
  drafts.settle(KEY, "conflict");
  expect(drafts.shown(KEY, stored(3, { camera: "C3", revenue: "5500" }))).toMatchObject({
    ...conflict,
    revision: 3,
    isOvertaken: false,
  });
});

test.each(["before", "after"])("a save ends only what it sent: the rest was typed %s it left", (time) => {
  const drafts = typing("revenue", "7000");
  const sent = read(drafts);
  // `sent` was read before this, so it still has camera A1, and the accepted save does not end B2.
  if (time === "before") drafts.type(KEY, "camera", "B2");
  drafts.sending(KEY, sent, { camera: "A1", revenue: "7000" });
  drafts.type(KEY, "camera", "B2");
  drafts.settle(KEY, "accepted");
  expect(drafts.shown(KEY, stored(2, { revenue: "7000" })).typed).toEqual(["camera"]);
  drafts.type(KEY, "camera", "A1");
  expect(drafts.unsaved()).toEqual([]);
});

test("the person's own save is no colleague's, whatever was typed since and whether or not it was answered", () => {
  const drafts = typing("revenue", "7 000");
  drafts.sending(KEY, read(drafts), { camera: "A1", revenue: "7000" });
  // Without an answer, what was sent is remembered. The next read brings 7000, which matches
  // `asStored` though "7 000" was typed, so it becomes the new base for 7100.
  drafts.settle(KEY, "unanswered");
  drafts.type(KEY, "revenue", "7100");
  const form = drafts.shown(KEY, stored(2, { revenue: "7000" }));
  expect(form).toMatchObject({ revision: 2, isOvertaken: false, theirs: {}, typed: ["revenue"] });
});
