#pragma once

namespace map {

// In what kind of program the maps are drawn.
struct ApplicationOptions_t {
    ApplicationOptions_t();

    bool suiteApplication;  // one of the suite's two map programs
    bool alwaysOn = true;
};

const ApplicationOptions_t& ApplicationOptions();

}  // namespace map
