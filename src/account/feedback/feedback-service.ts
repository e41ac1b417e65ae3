export class FeedbackService {}
