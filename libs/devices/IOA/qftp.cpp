#include "IOA/qftp.h"

#include <filesystem>
#include <optional>

#include "BIN/fstream.h"
#include "IOA/impl/data_packet.h"
#include "IOL/exception.h"
#include "WIN/encoding.h"

namespace ioa {

namespace {

constexpr std::size_t cFullPacket = 254;  // a smaller one ends the file
constexpr unsigned char cNoSequence = 255;
constexpr unsigned int cMostPackets = 100000;  // that we take when a unit sends

constexpr unsigned int cLastQualifier1 = 5;
constexpr unsigned int cLastQualifier2 = 3;
constexpr unsigned int cSpecialQualifier2 = 10;
constexpr int cLastErrorType = 5;

void ThrowIfError(const iol::Frame_t& frame) {
    QftpError_t error;
    if (frame.Id() == error.Id()) {
        error.AcceptFrame(frame);
        throw QftpTransferError_t(__FILE__, __LINE__, static_cast<int>(error.type), error.message);
    }
}

// Where a file that the unit names lies in the folder; nothing for a name that leads out of it.
std::optional<std::wstring> PathInFolder(const std::wstring& name, const std::wstring& folder) {
    const std::filesystem::path path = name;
    bool isInside = !path.empty() && path.is_relative();
    for (const std::filesystem::path& component : path) {
        isInside = isInside && component != "..";
    }
    return isInside ? std::optional(folder + L"/" + path.wstring()) : std::nullopt;
}

// A write that failed shows in the stream, one that was still to come when it closes.
void CloseWritten(bin::ofstream& file, const std::wstring& path) {
    const bool isWritten = !file.fail();
    file.close();
    if (!isWritten || file.fail()) {
        throw QftpLocalFileError_t(__FILE__, __LINE__, path);
    }
}

std::wstring ErrorText(int type, const std::wstring& message) {
    return L"Code: " + std::to_wstring(type) + (message.empty() ? L"" : L", " + message);
}

}  // namespace

QftpTransferError_t::QftpTransferError_t(const char* sourceFile, unsigned short line, int type,
                                         const std::wstring& message)
    : QftpException_t(sourceFile, line, ErrorText(type, message)), mType(type), mMessage(message) {}

void QftpRequest_t::Read(iol::FrameStream_t& in) {
    unsigned short requestType = 0;
    unsigned short qualifier1 = 0;
    unsigned short qualifier2 = 0;
    in.encodingg(win::Utf8Encoding());
    in >> requestType >> qualifier1 >> qualifier2 >> file.path;
    if (requestType > static_cast<unsigned short>(Type_t::Write) || qualifier1 > cLastQualifier1 ||
        (qualifier2 > cLastQualifier2 && qualifier2 != cSpecialQualifier2)) {
        in.setstate(bin::ios::failbit);
    }
    type = static_cast<Type_t>(requestType);
    file.qualifier1 = qualifier1;
    file.qualifier2 = qualifier2;
}

void QftpRequest_t::Write(iol::FrameStream_t& out) const {
    out.encodingp(win::Utf8Encoding());
    out << static_cast<unsigned short>(type) << static_cast<unsigned short>(file.qualifier1)
        << static_cast<unsigned short>(file.qualifier2) << file.path;
}

void QftpData_t::Read(iol::FrameStream_t& in) {
    in >> sequence;
    data = in.Rest();
}

void QftpData_t::Write(iol::FrameStream_t& out) const {
    out << sequence;
    out.write(data.data(), data.size());
}

void QftpError_t::Read(iol::FrameStream_t& in) {
    unsigned short errorType = 0;
    in.encodingg(win::SystemEncoding());
    in >> errorType >> message;
    if (errorType > cLastErrorType) {
        in.setstate(bin::ios::failbit);
    }
    type = static_cast<ErrorType_t>(errorType);
}

void QftpError_t::Write(iol::FrameStream_t& out) const {
    out.encodingp(win::SystemEncoding());
    out << static_cast<unsigned short>(type) << message;
}

void Qftp_t::Receive(const QftpFileSpec_t& file, const std::wstring& localPath) {
    bin::ofstream local(localPath);
    if (!local.isopen()) {
        throw QftpLocalFileError_t(__FILE__, __LINE__, localPath);
    }
    mLink.SendPacket(QftpRequest_t(QftpRequest_t::Type_t::Read, file), mLink.mTimeout);
    QftpAccept_t accepted;
    QftpError_t error;
    const iol::Link_t::Packets_t answers{&accepted, &error};
    if (*mLink.GetPacket(answers, mLink.mTimeout) == &error) {
        throw QftpTransferError_t(__FILE__, __LINE__, static_cast<int>(error.type), error.message);
    }
    try {
        ReceiveFileData(local, accepted.value);
    } catch (const glo::Timeout_t&) {
        CloseWritten(local, localPath);
        throw QftpSilence_t(__FILE__, __LINE__);
    }
    CloseWritten(local, localPath);
}

void Qftp_t::Send(const QftpFileSpec_t& file, const std::wstring& localPath) {
    bin::ifstream local(localPath);
    if (!local.isopen()) {
        throw QftpLocalFileError_t(__FILE__, __LINE__, localPath);
    }
    mLink.SendPacket(QftpRequest_t(QftpRequest_t::Type_t::Write, file), mLink.mTimeout);
    const iol::Frame_t answer = mLink.GetFrameWithTimeout(mLink.mTimeout);
    ThrowIfError(answer);
    QftpAccept_t accepted;
    if (answer.Id() != accepted.Id()) {
        throw QftpInternalError_t(__FILE__, __LINE__);
    }
    accepted.AcceptFrame(answer);
    SendFileData(local);
}

void Qftp_t::Serve(const std::wstring& folder) {
    try {
        for (;;) {
            QftpRequest_t request;
            mLink.GetPacket(request, win::gcDurationInfinite);
            if (request.type == QftpRequest_t::Type_t::Read) {
                ProcessReadRequest(request, folder);
            } else {
                ProcessWriteRequest(request, folder);
            }
        }
    } catch (const iol::Abort_t&) {  // the unit has had enough
    }
}

void Qftp_t::SendFileData(bin::istream& file) {
    base::Assert(mLink.FillsPackets());
    QftpData_t packet;
    for (; !file.eof(); ++packet.sequence) {
        packet.data.resize(cFullPacket);
        file.read(packet.data.data(), cFullPacket);
        if (file.fail()) {  // any packet would end the file, as if it were whole
            mLink.SendPacket(QftpError_t(), mLink.mTimeout);
            throw QftpInternalError_t(__FILE__, __LINE__);
        }
        packet.data.resize(file.gcount());
        SendDataPacket(mLink, packet, QftpError_t().Id());
        if (packet.data.size() < cFullPacket && !file.eof()) {  // the file has grown meanwhile
            throw QftpInternalError_t(__FILE__, __LINE__);
        }
    }
}

void Qftp_t::ReceiveFileData(bin::ostream& file, unsigned int limit) {
    unsigned char previous = cNoSequence;
    for (unsigned int count = 1;; ++count) {
        const QftpData_t packet = GetNewData(previous);
        file.write(packet.data.data(), packet.data.size());
        if (count == limit || packet.data.size() < cFullPacket) {
            return;
        }
        previous = packet.sequence;
    }
}

// Units repeat a packet when they are not sure that it arrived.
QftpData_t Qftp_t::GetNewData(unsigned char previous) {
    QftpData_t packet;
    for (;;) {
        const iol::Frame_t frame = mLink.GetFrameWithTimeout(mLink.mTimeout);
        ThrowIfError(frame);
        if (frame.Id() != packet.Id()) {
            continue;
        }
        packet.AcceptFrame(frame);
        if (packet.sequence != previous) {
            return packet;
        }
    }
}

void Qftp_t::ProcessReadRequest(const QftpRequest_t& request, const std::wstring& folder) {
    const auto path = PathInFolder(request.file.path, folder);
    bin::ifstream file;
    if (path) {
        file.open(*path);
    }
    if (!file.isopen()) {
        mLink.SendPacket(QftpError_t(QftpError_t::ErrorType_t::CannotRead), mLink.mTimeout);
        return;
    }
    mLink.SendPacket(QftpAccept_t(cMostPackets), mLink.mTimeout);
    SendFileData(file);
}

void Qftp_t::ProcessWriteRequest(const QftpRequest_t& request, const std::wstring& folder) {
    const auto path = PathInFolder(request.file.path, folder);
    bin::ofstream file;
    if (path) {
        file.open(*path);
    }
    if (!file.isopen()) {
        mLink.SendPacket(QftpError_t(QftpError_t::ErrorType_t::CannotWrite), mLink.mTimeout);
        return;
    }
    mLink.SendPacket(QftpAccept_t(cMostPackets), mLink.mTimeout);
    ReceiveFileData(file, cMostPackets);
    CloseWritten(file, *path);
}

}  // namespace ioa
