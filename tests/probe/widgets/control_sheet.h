#pragma once

#include <QPixmap>

namespace probe {

// A labelled picture of the controls in their states. Needs the Qt application object.
QPixmap ControlSheet();

}  // namespace probe
