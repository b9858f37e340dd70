/** What the shell calls on modules that are not built yet. Each takes its type over when it comes. */

declare global {
  var TarkelAcademy: { refreshTeamLive(context: object): unknown } | undefined;
}

export {};
