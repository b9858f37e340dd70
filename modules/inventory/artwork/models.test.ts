/*
 * Checks by examples which picture a typed stock name leads to, passing through the normalising,
 * the patterns and the choice among rows. Rows with `undefined` are names that must stay without a
 * picture, many of them one detail away from a known model.
 */
import { expect, test } from "vitest";
import { modelOf } from "./models";

// Category, typed name, expected label. «Sony A7 III» falls to the plain A7, since only the second
// version is refused there; «200D» finds nothing because its pattern demands the maker, while that
// of «650D» does not.
test.each([
  ["camera", "Sony A7 III", "Sony A7"],
  ["camera", "Sony A7 + 50mm", "Sony A7"],
  ["camera", "sony alpha 7", "Sony A7"],
  ["camera", "Sony a7 mark 2", "Sony A7 II"],
  ["camera", "Sony Alpha 7 MkII", "Sony A7 II"],
  ["camera", "ILCE-7M2", "Sony A7 II"],
  ["camera", "Sony A77", "Sony A77"],
  ["camera", "Sony ZV-E10L", "Sony ZV-E10"],
  ["camera", "zv-e10 II", undefined],
  ["camera", "сони а3000", "Sony A3000"],
  ["camera", "сони 3000", "Sony A3000"],
  ["camera", "а6000", undefined],
  ["camera", "Sony α6000", "Sony A6000"],
  ["camera", "650D", "Canon EOS 650D"],
  ["camera", "200D", undefined],
  ["camera", "Кенон EOS 1100D кит", "Canon EOS 1100D"],
  ["camera", "Canon 1100Da", undefined],
  ["lens", "Sony A 18-55 Sigma F2.8-4.5", "Sigma 18–50mm F2.8–4.5 DC HSM · Sony A"],
  ["lens", "Sony A 18-55 Sigma F2.8-4.5 новый", undefined],
  ["lens", "Sony 55-200 4.5-5.6", "Sony DT 55–200mm F4–5.6 SAM"],
  ["lens", "Sony 55-200 4-5.6", undefined],
  ["lens", "Sony E kit 18-55mm f3.5-5.6", "Sony E 18–55mm F3.5–5.6 OSS"],
  ["lens", "Yongnuo 35mm f2.0", "Yongnuo YN35mm F2"],
  ["lens", "Sony 50 mm F1.8", "Sony DT 50mm F1.8 SAM"],
  ["lens", "Сони 35мм", "Sony DT 35mm F1.8 SAM"],
  ["lens", "Sony A6000", undefined],
  ["power", "Повербанк 20 000 мАч", "Повербанк · типовая карточка"],
  ["power", "Powerbank", "Повербанк · типовая карточка"],
  ["battery", "Повербанк", undefined],
])("the %s «%s» is pictured as %s", (category, name, label) => {
  expect(modelOf(category, name)?.label).toBe(label);
});
