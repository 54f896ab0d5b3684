#pragma once

#include <string>

#include "BIN/istream.h"
#include "BIN/ostream.h"
#include "GLO/exception.h"
#include "GLO/smart_ptr.h"
#include "IOA/packet.h"
#include "IOL/link.h"

namespace ioa {

// A file on a unit. The system itself uses the qualifiers 0 and 10.
struct QftpFileSpec_t {
    unsigned int qualifier1 = 0;   // 0 to 5
    unsigned int qualifier2 = 10;  // 0 to 3, or 10
    std::wstring path;
};

class QftpException_t : public glo::Exception_t {
public:
    using glo::Exception_t::Exception_t;
};

// The file on our side can't be opened or written.
class QftpLocalFileError_t : public QftpException_t {
public:
    QftpLocalFileError_t(const char* sourceFile, unsigned short line, const std::wstring& path)
        : QftpException_t(sourceFile, line, std::wstring()), mPath(path) {}
    const std::wstring& Path() const { return mPath; }

private:
    std::wstring mPath;
};

// The unit sent an error instead.
class QftpTransferError_t : public QftpException_t {
public:
    QftpTransferError_t(const char* sourceFile, unsigned short line, int type,
                        const std::wstring& message);
    int Type() const { return mType; }  // as in QftpError_t
    const std::wstring& Message() const { return mMessage; }

private:
    int mType;
    std::wstring mMessage;
};

// One of the two sides violated the protocol.
class QftpInternalError_t : public QftpException_t {
public:
    QftpInternalError_t(const char* sourceFile, unsigned short line)
        : QftpException_t(sourceFile, line, std::wstring()) {}
};

// The unit accepted a request for a file and then fell silent, without a packet that ends it. What
// came is in the local file, and may be all.
class QftpSilence_t : public glo::Timeout_t {
public:
    using glo::Timeout_t::Timeout_t;
};

class QftpRequest_t : public iol::Packet_t, public glo::NonCopyable_t {
public:
    enum class Type_t : int { Read = 0, Write = 1 };

    QftpRequest_t() : Packet_t(89) {}
    QftpRequest_t(Type_t type, const QftpFileSpec_t& file) : Packet_t(89), type(type), file(file) {}

    Type_t type = Type_t::Read;
    QftpFileSpec_t file;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

// Accepts a request, for at most that many packets of data.
using QftpAccept_t = Packet_t<91, unsigned int>;

class QftpData_t : public iol::Packet_t {
public:
    QftpData_t() : Packet_t(90) {}

    unsigned char sequence = 0;
    std::vector<char> data;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

class QftpError_t : public iol::Packet_t, public glo::NonCopyable_t {
public:
    enum class ErrorType_t : int { Abandoned = 0, CannotWrite = 1, CannotRead = 2 };  // up to 5

    explicit QftpError_t(ErrorType_t type = ErrorType_t::Abandoned) : Packet_t(92), type(type) {}

    ErrorType_t type;
    std::wstring message;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

// Carries whole files from and to a unit that has files with names. Only links that fill their
// packets can send them; another one ends the process.
//
// A file ends with the first packet that is not full. One that fills its last packet, or is empty,
// has no such end; the receiver then waits until the link's time-out.
class Qftp_t {
public:
    explicit Qftp_t(iol::Link_t& link) : mLink(link) {}

    // The local file is made anew. What came before an error stays in it. Throws QftpSilence_t when
    // only full packets came.
    void Receive(const QftpFileSpec_t& file, const std::wstring& localPath);
    void Send(const QftpFileSpec_t& file, const std::wstring& localPath);

    // Answers the unit's own requests for files below that folder until it aborts a transfer.
    void Serve(const std::wstring& folder);

private:
    void SendFileData(bin::istream& file);
    void ReceiveFileData(bin::ostream& file, unsigned int limit);
    QftpData_t GetNewData(unsigned char previous);
    void ProcessReadRequest(const QftpRequest_t& request, const std::wstring& folder);
    void ProcessWriteRequest(const QftpRequest_t& request, const std::wstring& folder);

    iol::Link_t& mLink;
};

}  // namespace ioa
