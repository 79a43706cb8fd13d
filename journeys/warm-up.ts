/** Before each file of journeys: the first application gets ready while the file is still loading. */
import { warmUp } from "./core-process";

warmUp();
