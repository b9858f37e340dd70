// The network's one formula. A change makes a new version; snapshots keep the scores of the old one.
import type { RatingFormula } from "../../contracts/rating";
import { componentLabel, FORMULA_LIMITS, formulaSettings, WEIGHTS_REFUSAL, weightTotal } from "../../lib/domain/rating";
import { asRecord } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import type { World } from "../ground/world";
import { seesAnalytics } from "../team/cards";

/**
 * In force until a later version is stored. It also supplies the component names that readWeights
 * asks for and the stem of later version names, so a component added here becomes required in a
 * new formula. Each group's weights add up to 100.
 */
export const FIRST_FORMULA: RatingFormula = {
  version: "employee-rating-v2",
  photographer: { plan: 30, reliability: 15, efficiency: 20, quality: 15, battle: 10, growth: 10 },
  leader: { plan: 30, coverage: 15, team: 20, retention: 15, discipline: 15, battle: 5 },
  ...formulaSettings((setting) => FORMULA_LIMITS[setting].usual),
};

/**
 * Oldest first, and the last one is active. Versions are numbered by the length of this list, so
 * removing one would give a number out twice.
 */
const laterFormulas = worldRecords("rating.laterFormulas", (): RatingFormula[] => []);

const formulaTrail = auditTrail<RatingFormula>({
  entity: "rating_formula",
  right: seesAnalytics,
  describe: ({ version, ...fields }) => ({
    id: version,
    city: null,
    fields,
    target: { route: "team", recordLabel: version },
  }),
});

export function activeFormula(world: World): RatingFormula {
  return laterFormulas(world).at(-1) ?? FIRST_FORMULA;
}

function readWeights(body: Body, group: "photographer" | "leader"): Record<string, number> {
  // Weights are whole numbers from 0 to 100, and keys that the first formula lacks are ignored. A
  // total of 99 is refused just like 101.
  const weightOf = (key: string) => readWhole(asRecord(body[group])[key], componentLabel(key), 0, 100);
  const weights = Object.fromEntries(Object.keys(FIRST_FORMULA[group]).map((key) => [key, weightOf(key)]));
  if (weightTotal(weights) !== 100) throw new Refusal(400, WEIGHTS_REFUSAL);
  return weights;
}

/** `before` is the version that the form was drawn from: another one since then has not been seen. */
function demandActive(call: Call): void {
  const { before } = call.input;
  const current = activeFormula(call.world);
  if (before === undefined || before === current.version) return;
  const refusal = "Формулу за это время изменили. Сверь её и сохрани снова";
  throw conflict(refusal, { current, ...formulaTrail.lastChange(call, current.version) });
}

export function activateFormula(call: Call): RatingFormula {
  const { input: body } = call;
  demandActive(call);
  const versions = laterFormulas(call.world);
  // The half-life sits beside the minimums in the body but is a setting like them, so both are put
  // into one record that can be read by setting name.
  const typed: Body = { ...asRecord(body.minimums), eloHalfLifeDays: body.eloHalfLifeDays };
  // The first change becomes "employee-rating-v2.1". Every field is read before the push below, so
  // a refused value leaves the list and the active formula as they were.
  const formula = {
    version: `${FIRST_FORMULA.version}.${versions.length + 1}`,
    photographer: readWeights(body, "photographer"),
    leader: readWeights(body, "leader"),
    ...formulaSettings((setting) => {
      const { label, least, most } = FORMULA_LIMITS[setting];
      return readWhole(typed[setting], label, least, most);
    }),
  };
  versions.push(formula);
  formulaTrail.created(call, formula, { action: "rating.formula" });
  return formula;
}
