#pragma once

#include <optional>
#include <string>

#include "WIN/timer.h"

// The maker's service that turns posted forms into messages to a mailbox.
namespace err {

struct Mail_t {
    std::wstring body;
    std::wstring subject;
    std::optional<std::wstring> mailbox;  // the service chooses one unless told
};

struct DispatchAnswer_t {
    unsigned int status = 0;  // 0 when the request that carried the mail got no answer
    bool hasContent = false;
    bool IsSuccess() const { return status / 100 == 2; }
};

// Whether there is a service to send anything to.
bool HasMailDispatch();

// Blocks until the service has answered or was silent for so many milliseconds. Failures are
// logged.
DispatchAnswer_t SendMail(const Mail_t& mail, win::Duration_t timeout);

}  // namespace err
