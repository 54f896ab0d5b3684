#pragma once

namespace probe {

// Makes Qt's application object as the window does, unless it is there. Where there is no display,
// it works off screen.
void StartQt();

}  // namespace probe
