#pragma once

#include <string>

#include "GLO/optional.h"
#include "IOA/almanac.h"
#include "IOA/file_sender.h"
#include "IOA/packets.h"
#include "IOA/product_data.h"
#include "IOA/product_inventory.h"
#include "IOA/protocols.h"
#include "IOA/pvt_data.h"
#include "IOA/qftp.h"
#include "IOA/qmap_rgn_info.h"
#include "IOL/link.h"

namespace ioa {

// A conversation with a unit, over a link that must outlive it. The constructor asks the unit for
// its product data and its protocols; then there is one operation for each thing that units do.
//
// Ask `Protocols` before an operation that a unit may lack: it would not answer. Waits take the
// link's time-out and end with glo::Timeout_t; malformed frames throw iol::BadFrame_t. Callers
// usually make a new channel for each operation.
class Channel_t {
public:
    // Throws glo::Timeout_t when the unit sends no product data after three attempts, and
    // InvalidProtocolInformation_t when its protocols are unknown.
    explicit Channel_t(iol::Link_t& link);
    virtual ~Channel_t() = default;

    const ProductData_t& ProductData() const { return mProductData; }
    const Protocols_t& Protocols() const { return mProtocols; }  // never empty

    TimeData_t GetTimeData();
    void SetTimeData(const TimeData_t& time);

    unsigned int GetUnitID();
    std::wstring GetUnitName();
    void SetUnitName(const std::wstring& name);
    // The name that the user gave the unit, or else that of the product and the suffix in brackets.
    std::wstring DisplayName(const std::wstring& suffix);
    ProductDataExt_t ProductDataExt();  // empty when the unit sends none

    // Fills the packet that it is given, which must be new.
    void GetQmapRgnInfo(QmapRgnInfo_t& information);
    void CmndQmapRgnInfoQuery();  // does not wait for the answer
    void GetProductInventory(ProductInventory_t& inventory);
    void GetInitFixData(InitFixData_t& data);

    void GetAlmanac(Almanac_t& almanac);
    void SendAlmanac(const Almanac_t& almanac);
    // Waits for the next position of a unit that sends them by itself.
    PvtData_t GetPvt();

    // Regions are those of ProductInventory_t; IOA/file_sender.h tells how an upload goes.
    void SetRegion(unsigned short region, unsigned int size, bin::istream& data,
                   TransferProgress_t& progress);
    // The size of a region; nothing for one that the unit does not have.
    glo::Optional_t<unsigned long long> GetRgnSize(unsigned short region);
    unsigned int GetRgnChecksum(unsigned short region, unsigned int size,
                                TransferProgress_t& progress);

    void QftpRead(const QftpFileSpec_t& file, const std::wstring& path);
    void QftpWrite(const QftpFileSpec_t& file, const std::wstring& path);
    void QftpServer(const std::wstring& folder);

    // The pause that units need between two transfers.
    void DelayForUnit();
    void SendKeepAlive() const;
    unsigned int GetDeviceDisconnectTimeout() const;

    void GetPacket(iol::Packet_t& packet) const;
    void SendPacket(const iol::Packet_t& packet) const;

    // What transfers of records share.
    unsigned short GetRecordCount() const;
    void GetXferCmplt(Command_t command) const;  // throws Exception_t for another command
    void AbortTransfer();
    void CheckCommandProtocol() const;  // throws Exception_t when the unit takes no commands

    iol::Link_t& Link() const { return mLink; }

protected:
    void SendCommand(Command_t command) const;
    // Asks the unit something that every unit answers, and tells whether it does before it sends
    // that packet.
    bool AnswersBefore(iol::Packet_t& packet);

private:
    // How long a unit that has a list of protocols may take to send it.
    static constexpr win::Duration_t mPcpTimeout = 1000;

    void AskProductData() const;
    void ReceiveProductData();
    void ReceiveProtocols();
    void CmndAsyncOff();

    iol::Link_t& mLink;
    ProductData_t mProductData;
    Protocols_t mProtocols;
};

}  // namespace ioa
