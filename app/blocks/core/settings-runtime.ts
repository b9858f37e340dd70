// PLACEHOLDER
export function startSettingsRuntime(): void {}
