/** The row that says under whom the engine last saved a read. */
export const OPERATION_IDENTITY_ID = "operation-identity";
