import { Bloc, type Work } from "../../../../core/bloc.ts";
import { print } from "../../../../core/print.ts";
import { printed } from "../../../../core/printed-form.ts";
import type { ProbeOrder, TrafficLightImageProbeMode } from "../../finder/photo/photo-probe.ts";
import type { ProbedPhoto } from "../../finder/traffic-light-finder.worker.ts";

export type TrafficLightImageProbeResult = ProbedPhoto & {
  readonly name: string;
  readonly mode: TrafficLightImageProbeMode;
};

export type PhotoProbeState = {
  readonly probeBusy: boolean;
  readonly probeResult: TrafficLightImageProbeResult | undefined;
  /** Why there is none. */
  readonly trouble: string;
};

type PhotoProbeEvent =
  | { type: "TrafficLightImageProbeRequested"; photo: Blob; order: ProbeOrder }
  /** What was found belongs to another way of looking. */
  | { type: "TrafficLightImageProbeDropped" };

/** Looks at photos from the album as at live pictures. The newest photo counts. */
export class PhotoProbeBloc extends Bloc<PhotoProbeEvent, PhotoProbeState> {
  protected override readonly lanes = {
    TrafficLightImageProbeRequested: { replaces: "probe" },
    TrafficLightImageProbeDropped: { replaces: "probe" },
  } as const;

  constructor(private readonly finder: { probe(photo: Blob, order: ProbeOrder): Promise<ProbedPhoto> }) {
    super({ probeBusy: false, probeResult: undefined, trouble: "" });
  }

  override open() {
    this.keep(() => this.state.probeResult?.picture.close());
  }

  protected async handle(event: PhotoProbeEvent, work: Work<PhotoProbeState>) {
    const isWanted = event.type === "TrafficLightImageProbeRequested";
    this.state.probeResult?.picture.close();
    work.emit({ probeBusy: isWanted, probeResult: undefined, trouble: "" });
    if (!isWanted) return;
    const { photo, order } = event;
    try {
      const found = await this.finder.probe(photo, order);
      if (work.isOver) return found.picture.close();
      const name = `traffic_light_gallery_${Date.now()}`;
      work.emit({ probeBusy: false, probeResult: { ...found, name, mode: order.mode }, trouble: "" });
    } catch (error) {
      if (work.isOver) return;
      print(() => `TrafficLightDetBloc: 图片通道检测失败: ${printed(error)}`);
      work.emit({ probeBusy: false, probeResult: undefined, trouble: "这张图片无法检测，请换一张" });
    }
  }
}
