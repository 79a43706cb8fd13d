/** Where the window's pages begin: fonts, then the one component that holds everything else. */
import { createRoot } from "react-dom/client";
import "./shell/theme/fonts.css";
import { App } from "./app";

createRoot(document.getElementById("root")!).render(<App />);
