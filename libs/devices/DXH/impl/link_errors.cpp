/*
 * Runs a transfer and turns the errors of its link and records into a message, after which the
 * thread is made to end. TellingOfLinkErrors picks the text by the type of the error, and the
 * MessageFor overloads refine it by the cause of an abort or the kind of record. TellAndExit
 * doesn't return, so only a transfer without an error comes back normally.
 */
#include "DXH/impl/link_errors.h"

#include "DXH/impl/tell_and_exit.h"
#include "DXH/impl/text.h"
#include "IOL/exception.h"
#include "IOX/exception.h"
#include "IOX/records/texts.h"

namespace dxh {

namespace {

std::wstring MessageFor(const iol::Abort_t& error) {
    switch (error.Cause()) {
        case iol::Abort_t::Cause_t::ByDevice:
            return Text("IDS_DXH_89");
        case iol::Abort_t::Cause_t::Refused:
            return Text("IDS_DXH_90");
        default:
            // MessageFor runs inside a catch handler, whose sibling handlers don't see this, so it
            // goes to the caller and no box is shown.
            throw base::except::OutOfRange_t(__FILE__, __LINE__, L"cause of an abort");
    }
}

std::wstring MessageFor(const iox::InvalidUserData_t& error) {
    using enum iox::InvalidUserData_t::DataType_t;
    const std::wstring name = iox::TextFromUnit(error.Name());
    switch (error.DataType()) {
        case Waypoint:
            return Text("IDS_DXH_126", name);
        case Route:
            return Text("IDS_DXH_127", name);
        case Track:
            return Text("IDS_DXH_128", name);
        default:
            return Text("IDS_DXH_129");
    }
}

}  // namespace

void TellingOfLinkErrors(tui::MessageBoxIntf_t& box, const std::function<void()>& transfer) {
    try {
        transfer();
    } catch (const iol::Abort_t& error) {
        TellAndExit(box, MessageFor(error));
    } catch (const glo::CommunicationsError_t&) {
        TellAndExit(box, Text("IDS_DXH_94"));
    } catch (const iox::SendLimitExceeded_t& error) {
        TellAndExit(box, error.Message());
    } catch (const iox::InvalidUserData_t& error) {
        TellAndExit(box, MessageFor(error));
    }
}

}  // namespace dxh
