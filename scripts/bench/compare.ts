// Repeat visits to the workday of several builds in turns, so that a slow moment of the machine meets them all:
//   npx tsx scripts/bench/compare.ts dist-before dist-after
import { openDevice } from "./device";
import { leave, median, open, visit } from "./measures";

const TURNS = Number(process.env.TURNS || 8);

const builds = [];
for (const dist of process.argv.slice(2)) {
  const device = await openDevice(dist, "manager");
  await leave((await visit(device, 90_001)).tab);
  builds.push({ dist, device, times: [] as number[] });
}
for (let turn = 0; turn < TURNS; turn++) {
  for (const { device, times } of turn % 2 ? builds.toReversed() : builds) {
    const { tab, editableMs } = await open(device, "#today");
    times.push(Math.round(editableMs));
    await leave(tab);
  }
}
for (const { dist, device, times } of builds) {
  console.log(`${dist}: median ${median(times)} ms of ${times.toSorted((one, other) => one - other).join(" ")}`);
  await device.close();
}
