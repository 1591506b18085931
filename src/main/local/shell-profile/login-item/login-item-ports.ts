/** What the computer says of opening the program when the person signs in to it. */
export interface LoginItemAnswer {
  readonly on: boolean;
  /** macOS waits for the person's word in its own settings. */
  readonly needsApproval: boolean;
}

/** The one object that reads and writes the login item; the menu and the page both come here. */
export interface LoginItemOwner {
  /** False where the program cannot be opened so: then nothing here does anything. */
  offered(): boolean;
  /** The computer's last answer; it is not asked. */
  current(): boolean;
  read(): Promise<LoginItemAnswer>;
  choose(on: unknown): Promise<LoginItemAnswer>;
  /** Opens the page of the computer's settings where macOS wants the person's word. */
  openApprovalPage(): void;
}
