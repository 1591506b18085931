/** How often a test kills what it tries; a longer search for a bad moment asks for more. */
export const KILLS = Number(process.env.KELVORA_TEST_KILLS ?? 10);
