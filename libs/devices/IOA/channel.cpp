#include "IOA/channel.h"

#include <limits>

#include "IOA/candidates.h"
#include "IOA/exception.h"
#include "IOA/region_packets.h"

namespace ioa {

namespace {

// Packets without data that ask for something.
constexpr unsigned short cAskProductData = 254;
constexpr unsigned short cAskUnitName = 526;

constexpr unsigned short cAsyncData = 28;
constexpr int cAttempts = 3;
constexpr win::Duration_t cExtendedDataTimeout = 1000;
constexpr unsigned int cPauseForUnit = 200;

}  // namespace

Channel_t::Channel_t(iol::Link_t& link) : mLink(link) {
    ReceiveProductData();
    ReceiveProtocols();
    CmndAsyncOff();
}

void Channel_t::AskProductData() const {
    SendPacket(iol::Packet_t(cAskProductData));
}

// A unit may miss the first question while it is still busy with the start of the session.
void Channel_t::ReceiveProductData() {
    for (int attempt = 1;; ++attempt) {
        try {
            AskProductData();
            GetPacket(mProductData);
            return;
        } catch (const glo::Timeout_t&) {
            if (attempt == cAttempts) {
                throw;
            }
        }
    }
}

void Channel_t::ReceiveProtocols() {
    try {
        mLink.GetPacket(mProtocols, mPcpTimeout);
    } catch (const glo::Timeout_t&) {  // older units send none
    }
    if (mProtocols.entries.empty()) {
        SynthesizeMissingPcp(mProductData, mProtocols);
    } else {
        AppendMissingProtocols(mProductData, mProtocols);
    }
    if (mProtocols.entries.empty()) {
        throw InvalidProtocolInformation_t(__FILE__, __LINE__);
    }
}

// Whatever the unit tells by itself would stand between our questions and its answers.
void Channel_t::CmndAsyncOff() {
    SendPacket(DataRqst_t(cAsyncData));
}

TimeData_t Channel_t::GetTimeData() {
    SendCommand(Command_t::Time);
    TimeData_t time;
    GetPacket(time);
    return time;
}

void Channel_t::SetTimeData(const TimeData_t& time) {
    SendPacket(time);
    SendPacket(TimeDataCmplt_t());
}

unsigned int Channel_t::GetUnitID() {
    SendCommand(Command_t::UnitId);
    UnitIdPacket_t unitId;
    GetPacket(unitId);
    return unitId.value;
}

std::wstring Channel_t::GetUnitName() {
    SendPacket(iol::Packet_t(cAskUnitName));
    UnitNamePacket_t packet;
    GetPacket(packet);
    return packet.name;
}

void Channel_t::SetUnitName(const std::wstring& name) {
    SendPacket(UnitNamePacket_t(name));
}

std::wstring Channel_t::DisplayName(const std::wstring& suffix) {
    std::wstring name;
    try {
        name = mProtocols.SupportsNaming() ? GetUnitName() : std::wstring();
    } catch (const glo::Exception_t&) {  // the product's name will do
    }
    if (!name.empty()) {
        return name;
    }
    return mProductData.DisplayName() + (suffix.empty() ? L"" : L" (" + suffix + L")");
}

ProductDataExt_t Channel_t::ProductDataExt() {
    AskProductData();
    ProductDataExt_t data;
    try {
        mLink.GetPacket(data, cExtendedDataTimeout);
    } catch (const glo::Timeout_t&) {  // not every unit has it
    }
    return data;
}

void Channel_t::GetQmapRgnInfo(QmapRgnInfo_t& information) {
    CmndQmapRgnInfoQuery();
    GetPacket(information);
}

void Channel_t::CmndQmapRgnInfoQuery() {
    SendCommand(Command_t::QmapRgnInfo);
}

void Channel_t::GetProductInventory(ProductInventory_t& inventory) {
    SendCommand(Command_t::ProductInventory);
    GetPacket(inventory);
}

void Channel_t::GetInitFixData(InitFixData_t& data) {
    SendCommand(Command_t::InitFixData);
    GetPacket(data);
}

void Channel_t::GetAlmanac(Almanac_t& almanac) {
    AlmanacEntry_t entry(mProtocols);
    try {
        SendCommand(Command_t::Almanac);
        const unsigned short count = GetRecordCount();
        if (count > Almanac_t::gcSatellites) {
            throw Exception_t(__FILE__, __LINE__);
        }
        for (unsigned short i = 0; i < count; ++i) {
            GetPacket(entry);
            if (!entry.hasSatellite) {
                entry.satellite = static_cast<unsigned char>(i);
            }
            if (entry.satellite < Almanac_t::gcSatellites) {
                almanac[entry.satellite] = entry;
            }
        }
        GetXferCmplt(Command_t::Almanac);
    } catch (const glo::Terminate_t&) {
        AbortTransfer();
        throw;
    }
}

void Channel_t::SendAlmanac(const Almanac_t& almanac) {
    SendPacket(RecordCount_t(Almanac_t::gcSatellites));
    for (std::size_t i = 0; i < Almanac_t::gcSatellites; ++i) {
        SendPacket(almanac[i]);
    }
    SendPacket(XferCmplt_t(static_cast<unsigned short>(Command_t::Almanac)));
}

PvtData_t Channel_t::GetPvt() {
    PvtData_t position(mProductData.productId, mProductData.softwareVersion);
    GetPacket(position);
    return position;
}

void Channel_t::SetRegion(unsigned short region, unsigned int size, bin::istream& data,
                          TransferProgress_t& progress) {
    FileSender_t(mLink).Send(region, size, data, progress);
}

glo::Optional_t<unsigned long long> Channel_t::GetRgnSize(unsigned short region) {
    if (region > std::numeric_limits<unsigned char>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"region above 255");
    }
    SendPacket(RgnSizeRqst_t(static_cast<unsigned char>(region)));
    RgnSize_t answer;
    GetPacket(answer);
    glo::Optional_t<unsigned long long> size;
    if (answer.size > 0) {
        size.SetValue(answer.size);
    }
    return size;
}

unsigned int Channel_t::GetRgnChecksum(unsigned short region, unsigned int size,
                                       TransferProgress_t& progress) {
    SendPacket(RgnChecksumRqst_t(region, size));
    progress.Total(size);
    RgnProgressPacket_t step;
    RgnChecksum_t result;
    for (;;) {
        const iol::Frame_t frame = mLink.GetFrameWithTimeout(mLink.mTimeout);
        if (frame.Id() == result.Id()) {
            result.AcceptFrame(frame);
            return result.checksum;
        }
        if (frame.Id() == step.Id()) {
            step.AcceptFrame(frame);
            if (step.completed > std::numeric_limits<unsigned int>::max()) {
                throw base::except::OutOfRange_t(__FILE__, __LINE__, L"progress of a checksum");
            }
            progress.Completed(static_cast<unsigned int>(step.completed));
        }
    }
}

void Channel_t::QftpRead(const QftpFileSpec_t& file, const std::wstring& path) {
    Qftp_t(mLink).Receive(file, path);
}

void Channel_t::QftpWrite(const QftpFileSpec_t& file, const std::wstring& path) {
    Qftp_t(mLink).Send(file, path);
}

void Channel_t::QftpServer(const std::wstring& folder) {
    Qftp_t(mLink).Serve(folder);
}

void Channel_t::DelayForUnit() {
    thr::Delay(cPauseForUnit, mLink.mCancelRequested);
}

void Channel_t::SendKeepAlive() const {
    SendCommand(Command_t::KeepAlive);
}

unsigned int Channel_t::GetDeviceDisconnectTimeout() const {
    SendCommand(Command_t::DisconnectTimeout);
    DeviceDisconnectTimeout_t timeout;
    GetPacket(timeout);
    return timeout.value;
}

void Channel_t::GetPacket(iol::Packet_t& packet) const {
    mLink.GetPacket(packet, mLink.mTimeout);
}

void Channel_t::SendPacket(const iol::Packet_t& packet) const {
    mLink.SendPacket(packet, mLink.mTimeout);
}

void Channel_t::SendCommand(Command_t command) const {
    SendPacket(CommandPacket_t(command));
}

bool Channel_t::AnswersBefore(iol::Packet_t& packet) {
    AskProductData();
    ProductData_t answer;
    if (*mLink.GetPacket({&answer, &packet}, mLink.mTimeout) == &packet) {
        return false;
    }
    try {  // the rest of the answer: the next link would take it for its own
        Protocols_t protocols;
        mLink.GetPacket(protocols, mPcpTimeout);
    } catch (const glo::Timeout_t&) {  // older units send none
    }
    return true;
}

unsigned short Channel_t::GetRecordCount() const {
    RecordCount_t count;
    GetPacket(count);
    return count.value;
}

void Channel_t::GetXferCmplt(Command_t command) const {
    XferCmplt_t end;
    GetPacket(end);
    if (end.value != static_cast<unsigned short>(command)) {
        throw Exception_t(__FILE__, __LINE__);
    }
}

void Channel_t::AbortTransfer() {
    mLink.mCancelRequested.Clear();
    SendCommand(Command_t::AbortTransfer);
}

void Channel_t::CheckCommandProtocol() const {
    if (!mProtocols.SupportsCommands()) {
        throw Exception_t(__FILE__, __LINE__);
    }
}

}  // namespace ioa
