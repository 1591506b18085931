/** The one address from which updates come. */
export interface UpdateFeed {
  readonly origin: string;
}
