import { UserData } from "../../core/user/user-data.ts";
import { deleteFloorFiles } from "../../positioning/floors/delete-floor-files.ts";
import { featurePage, type FeatureParts, type FeatureSurroundings } from "../../ui/modules/feature-module.ts";
import { AddElevatorScreen } from "./lifts/add-elevator-screen.tsx";
import { EditElevatorScreen } from "./lifts/edit-elevator-screen.tsx";
import { ElevatorRideScreen } from "./screens/elevator-ride-screen.tsx";
import { FloorDetectionScreen } from "./screens/floor-detection-screen.tsx";
import { addElevatorRoute, editElevatorRoute, elevatorRideRoute } from "./floor-routes.ts";
import { floorServices } from "./floor-services.ts";

export function open(surroundings: FeatureSurroundings): FeatureParts {
  const services = floorServices(surroundings);
  const { get, platform } = surroundings;
  get(UserData).join("电梯楼层", { cleanUserData: (userId) => deleteFloorFiles(platform.files, userId) });
  return {
    Tab: ({ tab }) => <FloorDetectionScreen tab={tab} services={services} />,
    pages: [
      featurePage(elevatorRideRoute, (props) => <ElevatorRideScreen {...props} vibration={services.vibration} />),
      featurePage(addElevatorRoute, (props) => <AddElevatorScreen {...props} services={services} />),
      featurePage(editElevatorRoute, (props) => <EditElevatorScreen {...props} services={services} />),
    ],
  };
}
