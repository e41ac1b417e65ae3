/** Keeps the user's favourite places and searches. */
export class NavigationDataService {}
