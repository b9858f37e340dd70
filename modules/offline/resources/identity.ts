/** The one row that says who last saved a task list or a document read on this device. */
export const RESOURCE_IDENTITY_ID = "resource-identity";
