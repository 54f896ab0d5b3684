#pragma once

#include "GDI/images/image.h"

namespace probe {

// Every drawing operation in a labelled cell, to be judged by eye.
gdi::CoreGraphicsImage_t SampleSheet();

}  // namespace probe
