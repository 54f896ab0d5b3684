#pragma once

#include <string>

#include "ERR/client_error.h"
#include "base/except.h"

// Errors that the user is told of without a window of our own. The resource "ErrorReport.sh" shows
// them, for whoever wants to change that.
namespace err {

// Tells the user of an error, and blocks until it has been read.
void DisplayErrorAlert(const base::except::Exception_t& exception,
                       const std::wstring& additionalText);
// Tells the user of an error, blocks until it has been read, and leaves the whole report, ready to
// be sent.
void DisplayErrorAlert(const ClientError_t& error);

// Opens a message to that address in the user's mail program, with questions for the user.
void SendIssueMail(const std::wstring& address);

}  // namespace err
