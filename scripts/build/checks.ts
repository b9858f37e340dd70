import { posix } from "node:path";
import type { RouteTable } from "../../contracts/route";
import { areaOf, captures, isTestSource, type Source } from "./sources";

const MAY_USE: Readonly<Record<string, readonly string[]>> = {
  contracts: ["contracts"],
  lib: ["lib", "contracts"],
  page: ["page", "lib", "contracts"],
  modules: ["lib", "contracts"],
  shell: ["shell", "lib", "contracts"],
  app: ["app", "shell", "lib", "contracts"],
  server: ["server", "lib", "contracts"],
};

function mayImport(from: string, specifier: string): boolean {
  const [folder = "", area] = from.split("/");
  if (!specifier.startsWith(".")) return folder === "server";
  const [targetFolder = "", targetArea] = posix.join(posix.dirname(from), specifier).split("/");
  if (folder === "modules" && targetFolder === "modules") return area === targetArea;
  return MAY_USE[folder]?.includes(targetFolder) ?? false;
}

/** Keeps the README's table of who may use whom true. Tests may reach everywhere. */
export function forbiddenImports(sources: readonly Source[]): string[] {
  return sources
    .filter(({ path }) => path.endsWith(".ts") && !isTestSource(path))
    .flatMap(({ path, text }) =>
      captures(text, /^(?:import|export)\b[^;"`(=]*?\bfrom "([^"]+)"|^import "([^"]+)"/gm)
        .filter((specifier) => !mayImport(path, specifier))
        .map((specifier) => `${path} may not import "${specifier}"`),
    );
}

/** `import type` leaves no import behind, and what is loaded at its first use closes no circle. */
const IMPORTED_VALUES = /^(?:import|export)\b(?! type\b)[^;"`(=]*?\bfrom "([^"]+)"|^import "([^"]+)"/gm;

/** Files that import each other in a ring start in an order that nobody has chosen. Names each ring once. */
export function importCircles(sources: readonly Source[]): string[] {
  const texts = new Map(sources.map(({ path, text }) => [path, text]));
  const circles: string[] = [];
  const settled = new Set<string>();

  function follow(path: string, way: readonly string[]): void {
    const start = way.indexOf(path);
    if (start >= 0) circles.push(`imports go in a circle: ${[...way.slice(start), path].join(" → ")}`);
    if (start >= 0 || settled.has(path)) return;
    for (const specifier of captures(texts.get(path) ?? "", IMPORTED_VALUES)) {
      const target = posix.join(posix.dirname(path), specifier);
      const file = [target, `${target}.ts`, `${target}/index.ts`].find((name) => texts.has(name));
      if (file) follow(file, [...way, path]);
    }
    settled.add(path);
  }

  for (const { path } of sources) if (path.endsWith(".ts")) follow(path, []);
  return circles;
}

/** Phones of 2021 and 2022 throw at these, or take them for undefined. What is called by `?.` is asked for first. */
const LACKED_BY_PHONES: readonly (readonly [what: string, pattern: RegExp])[] = [
  ["a regular expression that looks behind", /\(\?<[=!]/],
  ["the selector :modal, instead of MODAL_DIALOG", /dialog:modal\b/],
  ["the selector :has, which a sheet may use", /:has\([^)]/],
  ["searchParams.size", /\bsearchParams\.size\b/],
  ["checkVisibility", /\.checkVisibility\(/],
  ["a popover's method", /\.(show|hide|toggle)Popover\(/],
];

export function lackedByPhones(sources: readonly Source[]): string[] {
  return sources
    .filter(({ path }) => path !== "lib/dom/modal-dialog.ts")
    .flatMap(({ path, text }) =>
      LACKED_BY_PHONES.filter(([, pattern]) => pattern.test(text)).map(([what]) => `${path} has ${what}`),
    );
}

const ARIA_PROPERTY = /\baria[A-Z]\w+/g;

/** `element.ariaBusy` and its like, which no browser has from the start: the page's own script gives what screens use. */
export function unsuppliedProperties(supplies: string, sources: readonly Source[]): string[] {
  return sources.flatMap(({ path, text }) =>
    [...new Set(text.match(ARIA_PROPERTY))]
      .filter((name) => !supplies.includes(`"${name}"`))
      .map(
        (name) => `${path} uses ${name}, which browsers of 2022 lack and shell/kit/older-browsers.ts does not supply`,
      ),
  );
}

/** What a file of `supply(owner, { name() … })` gives to browsers that lack it, as it is called. */
function suppliedCalls(text: string): string[] {
  const methods = [...text.matchAll(/^supply\((\w+)(\.prototype)?, \{\n([\s\S]*?)^\}\);/gm)].flatMap(
    ([, owner, ofInstances, parts = ""]) =>
      captures(parts, /^ {2}(\w+)\(/gm).map((name) => `${ofInstances ? "" : owner}.${name}(`),
  );
  return [...methods, ...(text.match(ARIA_PROPERTY) ?? []).map((name) => `.${name}`)];
}

/** The sign-in page, the service worker and the scripts in the page's head run without what the page's script supplies. */
export function unsuppliedCalls(supplies: string, built: readonly Source[]): string[] {
  const calls = suppliedCalls(supplies);
  return built.flatMap(({ path, text }) =>
    calls
      .filter((call) => text.includes(call))
      .map((call) => `${path} calls ${call}), which phones of 2022 lack and nothing supplies there`),
  );
}

export function missingElements(ids: readonly string[], page: string): string[] {
  const onPage = captures(page, /\sid="([^"]+)"/g);
  const twice = onPage.filter((id, index) => onPage.indexOf(id) !== index);
  return [
    ...ids.filter((id) => !onPage.includes(id)).map((id) => `the element registry asks for #${id}, the page has none`),
    ...twice.map((id) => `the page has #${id} twice`),
  ];
}

/** What begins a rule of its own, not one that is nested or stands under another class. */
const STYLED_CLASS = /^(?: {2})?(?:[a-z]+)?\.([\w-]+)(?=[^&]*(?:\{|,)$)/gm;

/**
 * Sheets stay in the page once they have come, so a class that two areas style looks different after a visit to the
 * other. One that a shared sheet styles belongs to all.
 */
export function classesOfTwoAreas(sheets: readonly Source[]): string[] {
  const owners = new Map<string, string>();
  const shared = new Set(sheets.flatMap(({ path, text }) => (areaOf(path) ? [] : captures(text, /\.([a-z][\w-]*)/g))));
  return sheets.flatMap(({ path, text }) =>
    (areaOf(path) ? captures(text, STYLED_CLASS) : []).flatMap((name) => {
      const owner = owners.get(name) ?? path;
      owners.set(name, owner);
      return shared.has(name) || areaOf(owner) === areaOf(path) ? [] : `${path} and ${owner} both style .${name}`;
    }),
  );
}

/** `* + *`, `img:not(.is-missing) + *`: nothing before the sign tells the browser which insertions concern the rule. */
const FOLLOWER_OF_ANY = /(?:^|[\s>(])(?:\*|[a-z\d]+|&?(?:[a-z\d]+)?:not\([^)]*\)) [+~] \*/m;

/**
 * One such rule, in whichever sheet, and an element put before another one restyles all that its parent holds, on every
 * screen. `:where(:not(:first-child))` says the same as `* + *`.
 */
export function rulesForAnyFollower(sheets: readonly Source[]): string[] {
  return sheets
    .filter(({ text }) => FOLLOWER_OF_ANY.test(text))
    .map(({ path }) => `${path} styles whatever follows any element`);
}

/** A screen's routes are in the route table, and its markup holds their pages. */
export function routesWithoutPage(
  path: string,
  routes: readonly string[],
  markup: string,
  table: RouteTable,
): string[] {
  return routes.flatMap((route) => {
    const page = table[route]?.page;
    if (!page) return `${path} has the route "${route}", the route table has none`;
    return markup.includes(`data-route-page="${page}"`) ? [] : `the markup of ${path} lacks data-route-page="${page}"`;
  });
}
