import { createContext, useContext } from "react";

const TabShownContext = createContext(true);
export const TabShownProvider = TabShownContext.Provider;

/** Whether the tab that a component stands in is the one before the user. */
export const useTabShown = () => useContext(TabShownContext);
