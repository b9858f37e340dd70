// Where the city's points lie, and the binding of those that have no place yet.
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { analysisKey } from "../../../lib/domain/analysis";
import { isReadOnlyProfile } from "../../../lib/domain/offline-actor";
import { withQuery } from "../../../lib/net/api";
import { asRecord, isRecord } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { isFailed } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import type { Place } from "./pins";

const FAILED = "Не удалось загрузить координаты точек";

interface Coordinates {
  centre: Place | null;
  /** By `analysisKey`: each month writes a point as it was first typed in it. */
  places: ReadonlyMap<string, Place>;
}

/** The centre calls its longitude `lng`, a point `lon`. */
function placeOf(value: unknown, longitude: "lon" | "lng"): Place | null {
  const { lat, [longitude]: lon } = asRecord(value);
  return typeof lat === "number" && typeof lon === "number" ? { lat, lon } : null;
}

function parse(reply: Reply, city: string): Coordinates {
  if (!isRecord(reply.coords) || (reply.city ?? city) !== city) throw new Error(FAILED);
  const places = Object.entries(reply.coords).flatMap(([name, value]) => {
    const place = placeOf(value, "lon");
    return place ? [[analysisKey(name), place] as const] : [];
  });
  return { centre: placeOf(reply.center, "lng"), places: new Map(places) };
}

export function createCoordinates(host: Host, repaint: () => void) {
  const { city } = host;
  const command = createCommand(host, { failure: "Не сохранилось" });
  /** Belongs to its city: under another one a click would store the point in the wrong place. */
  let binding: { city: string; name: string } | undefined;
  const read = createRead(host, {
    url: () => (host.state.summaryCity ? withQuery("/api/point-coords", { city: city.code() }) : undefined),
    parse: (reply) => parse(reply, city.code()),
    paint: repaint,
    onStatus: repaint,
    failure: FAILED,
  });

  return {
    read,
    /** Nothing for a point that has no place yet, and while the places are not known. */
    placeOf: (name: string) => read.data?.places.get(analysisKey(name)),
    mayBind: () => Boolean(host.state.profile && !isReadOnlyProfile(host.state.profile)),
    /** The point that the next click on the map gives its place. */
    bound: () => (binding?.city === city.code() ? binding.name : undefined),
    /** A second call for the same point takes the first one back. */
    bind(name: string | undefined): void {
      binding = name === undefined || name === binding?.name ? undefined : { city: city.code(), name };
      repaint();
    },
    /** A visit begins, perhaps after a change of the city elsewhere. */
    settle(): void {
      if (binding?.city !== city.code()) binding = undefined;
    },
    async place({ lat, lon }: Place): Promise<void> {
      if (binding?.city !== city.code()) return;
      const asked = binding;
      const body = { city: asked.city, name: asked.name, lat, lon };
      const outcome = await command.send({ path: "/api/point-coords", body, about: `${asked.city} ${asked.name}` });
      if (outcome.kind === "ignored") return;
      if (isFailed(outcome)) return host.toast(`Координаты НЕ сохранились: ${outcome.message}`, "error");
      if (binding === asked) binding = undefined;
      if (city.code() === asked.city)
        read.amend((held) => ({ ...held, places: new Map(held.places).set(analysisKey(asked.name), { lat, lon }) }));
      host.toast(`Точка «${asked.name}» привязана к карте`, "success");
      repaint();
    },
  };
}
