/** How the Android app marks itself to the page. A plain browser has none. */
export interface NativeShell {
  bundled: boolean;
  webVersion: number;
  appVersion: number;
  appVersionName: string;
  storage: string;
}

declare global {
  var TarkelNativeShell: Readonly<NativeShell> | undefined;
}
