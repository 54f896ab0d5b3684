#pragma once

#include "DXH/exception.h"
#include "base/files/file_error.h"

namespace dxh {

// Sends a photo or an overlay: `send` does it. Every failure but a cancel becomes
// CommunicationsError_t, without a reason when the user has already seen what is wrong.
template <typename Send>
auto ReportingFailures(Send send) {
    try {
        return send();
    } catch (const glo::Terminate_t&) {
        throw;
    } catch (const CommunicationsError_t&) {
        throw;
    } catch (const base::file::Exception_t& error) {
        throw CommunicationsError_t(__FILE__, __LINE__, error.Reason());
    } catch (...) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

}  // namespace dxh
