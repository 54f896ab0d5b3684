#pragma once

#include <QPixmap>
#include <QString>
#include <string>

namespace afx {

// A message with a box that switches it off, for good. The settings hold under the caller's key
// whether it is still shown, and under that key and "Return" the last answer.
class AFXDontShowAgainMsgController {
public:
    struct Message_t {
        QString title{};
        QString text{};
        QString button1{};  // OK when null. A button without a title is hidden.
        QString button2{};
        QPixmap image{};
        bool rememberButtonChoice = false;
    };

    AFXDontShowAgainMsgController(std::string key, Message_t message);

    bool isDisabled() const;

    // gui::gcFirstButtonReturn, or one more for the second button; only a button closes the window.
    // Switched off it gives the remembered answer, or else that of the first button.
    long runModal();

private:
    class Window_t;

    std::string mKey;
    std::string mReturnKey;
    Message_t mMessage;
};

}  // namespace afx
