#pragma once

namespace app {

// What the user does in the window. The names are also those of the buttons.
class WindowActionsIntf_t {
public:
    virtual ~WindowActionsIntf_t() = default;

    virtual void refreshDeviceList() = 0;
    virtual void selectDevice(int index) = 0;  // -1 for none

    virtual void retrySystemSoftwareCheck() = 0;
    virtual void reinstallSystemSoftware() = 0;
    virtual void performSystemSoftwareUpdate() = 0;
    virtual void cancelSystemSoftwareDownload() = 0;
    virtual void retryPerformSystemSoftwareUpdate() = 0;

    virtual void retryAdditionalSoftwareCheck() = 0;
    virtual void cancelAdditionalSoftwareCheck() = 0;
    virtual void updateAdditionalSoftware() = 0;
    virtual void cancelAdditionalSoftwareDownload() = 0;
    virtual void confirmAdditionalSoftwareResults() = 0;

    virtual bool applicationShouldTerminate() = 0;
};

}  // namespace app
