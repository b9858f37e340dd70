import type { BuiltEntry } from "../../contracts/screen";
import type { ScriptFailure } from "../../lib/net/load-script";

/** How long an entry's script may take, and the error that says why it did not come. */
interface LoadRules extends Partial<Record<ScriptFailure, string>> {
  limitMs?: number;
}

/** By route, or by the id of an entry that has none. */
const OWN_RULES: Readonly<Record<string, LoadRules>> = {
  regional: {
    limitMs: 8000,
    error: "Не удалось загрузить экран Рег",
    timeout: "Превышено время загрузки экрана Рег",
    unusable: "Модуль Рег загрузился без публичного API",
  },
  galleries: {
    error: "Не удалось загрузить экран галерей",
    unusable: "Модуль галерей загрузился без публичного API",
  },
  "portal.photos": { unusable: "Модуль галерей не подключён" },
  hiring: {
    error: "Не удалось загрузить модуль Найма",
    timeout: "Превышено время загрузки модуля Найма",
    unusable: "Модуль Найма не зарегистрировался",
  },
  chats: {
    error: "Не удалось загрузить чаты",
    timeout: "Чаты: загрузка заняла слишком много времени",
    unusable: "Чаты: модуль не готов",
  },
};

/** A few screens have words of their own. No screen needs a line here. */
export function loadRulesOf({ id, routes = [] }: BuiltEntry): Required<LoadRules> {
  const [own] = (routes.length ? routes : [id]).flatMap((name) => OWN_RULES[name] ?? []);
  const error = own?.error ?? `Не удалось загрузить модуль ${id}`;
  return { limitMs: 12_000, error, timeout: error, unusable: error, ...own };
}
