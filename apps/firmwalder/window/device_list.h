#pragma once

#include <QListWidget>
#include <memory>
#include <vector>

#include "firmwalder/device.h"
#include "firmwalder/window/one_selected.h"

namespace app {

// Shows each device with its name and, below it, the folder of its volume. Both can be long, and
// are shown whole.
class DeviceList : public OneSelected<QListWidget> {
public:
    DeviceList();
    // Shows these devices, with none selected.
    void show(const std::vector<std::shared_ptr<BrelkoDevice>>& devices);
};

}  // namespace app
