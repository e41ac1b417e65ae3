import { useRef } from "react";
import { floorName } from "../../../positioning/floors/floor-calibration.ts";
import type { Building } from "../../../positioning/floors/building.ts";
import { useBloc, useBlocState } from "../../../ui/behaviours/use-bloc.ts";
import { useFocusRescue } from "../../../ui/behaviours/use-focus-rescue.ts";
import { useShown } from "../../../ui/behaviours/use-shown.ts";
import { useUi, type PageProps } from "../../../ui/pages/page-context.ts";
import { ProgressRing } from "../../../ui/pieces/progress-ring.tsx";
import { PushButton } from "../../../ui/controls/push-button.tsx";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import { TurningRing } from "../../../ui/pieces/turning-ring.tsx";
import { BuildingNameField } from "./building-name-field.tsx";
import { EditElevatorBloc, type EditElevatorServices } from "./edit-elevator-bloc.ts";
import styles from "./elevator-form.module.css";

type EditElevatorScreenProps = PageProps<Building, "edited" | "deleted"> & { services: EditElevatorServices };

/** A lift's name and the floors that were measured, each of which can be deleted down to two. */
export function EditElevatorScreen({ args: building, close, services }: EditElevatorScreenProps) {
  const { announcer, pages } = useUi();
  const shown = useShown();
  const bloc = useBloc(() => new EditElevatorBloc(building, services, { announcer, pages, shown, close }));
  const { name, floors, deletions, isLoading, isBusy } = useBlocState(bloc);
  const floorTitle = useRef<HTMLHeadingElement>(null);
  // A floor that was deleted takes the pressed button with it.
  useFocusRescue(floorTitle, deletions === 0 ? undefined : String(deletions), 300);
  return (
    <ScreenFrame title="编辑电梯" onBack={() => bloc.add({ type: "BackPressed" })}>
      {isLoading ? (
        <ProgressRing label="正在加载" />
      ) : (
        <div className={styles["form"]}>
          <BuildingNameField name={name} onType={(text) => bloc.add({ type: "NameTyped", text })} />
          <h2 ref={floorTitle} tabIndex={-1}>
            已校准楼层
          </h2>
          {floors.map(({ label, pressure }) => (
            <div key={label} className={styles["card"]}>
              <p className={styles["floor"]}>
                {floorName(label)} <span>{pressure.toFixed(2)} hPa</span>
              </p>
              {floors.length > 2 && (
                <PushButton
                  look="danger"
                  aria-label={`删除${floorName(label)}`}
                  onPress={() => bloc.add({ type: "FloorDeletionRequested", label })}
                >
                  删除
                </PushButton>
              )}
            </div>
          ))}
          <PushButton look="danger" isDisabled={isBusy} onPress={() => bloc.add({ type: "ElevatorDeletionRequested" })}>
            {isBusy && <TurningRing />}
            删除电梯
          </PushButton>
        </div>
      )}
    </ScreenFrame>
  );
}
