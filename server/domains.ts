// Every `server/<area>/routes.ts` is found by looking. It exports `routes`, and `dueWork` if it has any.
import type { DueWork } from "./ground/due-work";
import type { Route } from "./ground/route";

export interface Domain {
  routes?: Route[];
  dueWork?: DueWork[];
}

type Loaders = Record<string, () => Promise<Domain>>;

function onDisk(): Loaders {
  const { existsSync, readdirSync } = process.getBuiltinModule("node:fs");
  const here = import.meta.url;
  const paths = readdirSync(new URL(".", here)).map((area) => `./${area}/routes.ts`);
  const present = paths.filter((path) => existsSync(new URL(path, here)));
  return Object.fromEntries(present.map((path) => [path, () => import(/* @vite-ignore */ new URL(path, here).href)]));
}

/** The files that did not load. Their routes are unknown to the server; the other domains work. */
export const BROKEN_DOMAINS: string[] = [];

async function load([path, importIt]: [string, Loaders[string]]): Promise<Domain> {
  try {
    const domain = await importIt();
    if (!domain.routes) throw new Error("it exports no `routes`");
    return domain;
  } catch (error) {
    console.error(`server: ${path} did not load`, error);
    BROKEN_DOMAINS.push(path);
    return {};
  }
}

// The module tests' bundler sets `env` and expands `glob`. Plain Node has neither.
const loaders = Object.entries(import.meta.env ? import.meta.glob<Domain>("./*/routes.ts") : onDisk());
const domains = await Promise.all(loaders.map(load));

function parameterCount({ path }: Route): number {
  return path.split(":").length;
}

/** A fixed word goes before a parameter in its place, whichever domain declares it. */
export const ROUTES = domains
  .flatMap(({ routes = [] }) => routes)
  .sort((a, b) => parameterCount(a) - parameterCount(b));
export const DUE_WORK = domains.flatMap(({ dueWork = [] }) => dueWork);
