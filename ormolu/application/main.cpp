/*
 * Defines the program's entry point, which creates and runs MyApp.
 */
#include "ormolu/application/app.hpp"

wxIMPLEMENT_APP(ormolu::MyApp);
