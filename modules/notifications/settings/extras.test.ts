/*
 * Feeds the extras' parser, its edit by path and the percent field with malformed input, needing
 * neither a page nor a server.
 */
import { expect, test } from "vitest";
import { parseExtras, typedPercent, withExtra } from "./extras";

test("what cannot be used is replaced, and a cleared time by its default", () => {
  const sent = {
    quietHours: { enabled: 1, from: "7:30", to: "24:00" },
    dailyDigest: { time: "12:5" },
    belowPlanAlert: { enabled: true, threshold: "250" },
  };
  const extras = parseExtras(sent);
  expect(extras).toEqual({
    quietHours: { enabled: true, from: "07:30", to: "09:00" },
    dailyDigest: { enabled: false, time: "09:00" },
    belowPlanAlert: { enabled: true, threshold: 100 },
  });
  // The cleared start becomes 23:00, not the 07:30 held before: the default wins over the earlier
  // value, and the end stays.
  expect(withExtra(extras, "quietHours.from", "").quietHours).toEqual({ enabled: true, from: "23:00", to: "09:00" });
  expect([0, "x", 33.5, "", null].map((threshold) => parseExtras({ belowPlanAlert: { threshold } }))).toMatchObject(
    [1, 1, 34, null, null].map((threshold) => ({ belowPlanAlert: { threshold } })),
  );
  expect(["0", "-5", "много", "", "150", "12.7"].map(typedPercent)).toEqual([null, null, null, null, 100, 12]);
});
