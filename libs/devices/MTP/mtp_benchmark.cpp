// Sends and receives 64 MB, beside a plain libusb loop of 64 KiB transfers that touches no file:
//
//     echo 'storage 1 4 card Card' >FOLDER/script
//     bin/tests/mtp_device FOLDER/script /dev/null bin/mtp_benchmark
//
// `peak_MB` is the most memory that the process has had so far.
#include <benchmark/benchmark.h>
#include <libusb-1.0/libusb.h>
#include <sys/resource.h>

#include <cstring>
#include <filesystem>

#include "FIL/file.h"
#include "MTP/devices/controller.h"
#include "WIN/files/temp_file.h"
#include "plat/maker.h"

namespace {

constexpr std::uint32_t cSize = 64'000'000;
constexpr int cTransferSize = 64 * 1024;
constexpr wchar_t cKey[] = L"1-2.3#3A91";
constexpr int cRepeats = 5;

void Report(benchmark::State& state) {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    state.counters["peak_MB"] = static_cast<double>(usage.ru_maxrss) / 1000;
    state.SetBytesProcessed(state.iterations() * cSize);
}

// Measures the controller, with the same Send and Receive as PlainLoop_t so that the templates
// below take either. The destructor closes the device, which frees the interface for the next run
// to claim.
class Library_t {
public:
    Library_t() {
        std::filesystem::resize_file(mLocal.Path(), cSize);
        mtp::Controller().GetStorages(cKey, mStorages);
        base::Assert(!mStorages.empty());
        mtp::Controller().ScanFileSystem(cKey, mStorages.front(), mTree);
    }
    ~Library_t() {
        mtp::Controller().RemoveObject(cKey, mTree, Path());
        mtp::Controller().DeviceRemoved(cKey);
    }

    void Send() {
        // Opened anew for each run, because sending takes what is left of the source from its
        // present position.
        fil::File_t source(mLocal.Path());
        mtp::TransferProgress_t progress;
        mtp::Controller().SendFile(cKey, mTree, mStorages.front(), source, Path(), progress);
    }
    void Receive() {
        // Send has to come first, as Find gives null for a file that the tree does not list. A
        // least size of 0 turns off the check for a short file.
        mtp::Controller().ReceiveFile({cKey, mTree.Find(Path())->objectId, mTree.session}, 0,
                                      mLocal.Path());
    }

private:
    std::wstring Path() const { return mStorages.front().Path() + L"/file"; }

    win::SmartTempFile_t mLocal{L"Benchmark", 0};
    std::list<mtp::Object_t> mStorages;
    mtp::FileSystemMap_t mTree;
};

// Speaks just enough MTP to move the same number of bytes, with one buffer for commands, data and
// responses. Whatever is needed from a response has to be read before the next transfer overwrites
// it.
class PlainLoop_t {
public:
    PlainLoop_t() {
        constexpr std::uint16_t cProduct = 0x7007;
        libusb_init(&mContext);
        mDevice = libusb_open_device_with_vid_pid(mContext, plat::maker::gcUsbVendorId, cProduct);
        base::Assert(mDevice != nullptr && libusb_claim_interface(mDevice, 0) == 0);
        Command(mtp::gcMtpOpOpenSession, {1});
        Response();
    }
    ~PlainLoop_t() {
        Delete();
        // No command closes the session; the device is reset instead, while its handle is still
        // open.
        libusb_reset_device(mDevice);
        libusb_release_interface(mDevice, 0);
        libusb_close(mDevice);
        libusb_exit(mContext);
    }

    void Send() {
        Delete();
        mtp::ObjectInfo_t info(1, mtp::gcRootHandle, L"", L"file");
        info.objectCompressedSize = cSize;
        mtp::Bytes_t bytes;
        info.GetData(bytes);
        Command(mtp::gcMtpOpSendObjectInfo, {1, mtp::gcRootHandle});
        // The payload goes behind the three header words before Container is called, since that
        // fills in the header and sends at once.
        std::memcpy(mBuffer + 3, bytes.data(), bytes.size());
        Container(mtp::gcUsbOpTypeData, mtp::gcMtpOpSendObjectInfo, bytes.size());
        Response();
        // Words 0 to 2 are the header, 3 the storage, 4 the parent and 5 the new handle.
        mHandle = mBuffer[5];
        Command(mtp::gcMtpOpSendObject, {});
        Container(mtp::gcUsbOpTypeData, mtp::gcMtpOpSendObject, cSize);
        Response();
    }
    void Receive() {
        Command(mtp::gcMtpOpGetObject, {mHandle});
        // The header counts as well, so the loop ends at 64,000,012 bytes. That is 12 more than a
        // multiple of 512, so a short packet ends the data and the response comes in a transfer of
        // its own.
        for (std::size_t count = 0; count < mtp::gcBulkDataHeaderSize + cSize;) {
            count += Transfer(cIn, cTransferSize);
        }
        Response();
    }

private:
    static constexpr unsigned char cIn = 0x81;
    static constexpr unsigned char cOut = 0x02;

    void Delete() {
        if (mHandle != 0) {
            Command(mtp::gcMtpOpDeleteObject, {mHandle});
            Response();
        }
    }
    void Command(std::uint32_t code, std::initializer_list<std::uint32_t> parameters) {
        // One number for the whole transaction: the data container that follows a command carries
        // the same one.
        ++mId;
        std::ranges::copy(parameters, mBuffer + 3);
        Container(mtp::gcUsbOpTypeCommand, code, 4 * parameters.size());
    }
    void Container(std::uint32_t type, std::uint32_t code, std::size_t payload) {
        mBuffer[0] = static_cast<std::uint32_t>(mtp::gcBulkDataHeaderSize + payload);
        // The type fills the low half of the word and the code the high half, where Response looks
        // for it.
        mBuffer[1] = type | code << 16;
        mBuffer[2] = mId;
        for (int rest = static_cast<int>(mBuffer[0]); rest > 0;) {
            // Each transfer starts at the beginning of the buffer again, as the content does not
            // matter. A container of 64,000,012 bytes takes 976 full transfers and one of 36,876
            // bytes.
            rest -= Transfer(cOut, std::min(rest, cTransferSize));
        }
    }
    void Response() {
        Transfer(cIn, 512);
        base::Assert(mBuffer[1] >> 16 == mtp::gcMtpRespOk);
    }
    int Transfer(unsigned char endpoint, int size) {
        int count = 0;
        auto* const bytes = reinterpret_cast<unsigned char*>(mBuffer);
        // The transfer is made within Assert, which therefore has to evaluate its argument in
        // every build.
        base::Assert(libusb_bulk_transfer(mDevice, endpoint, bytes, size, &count, 10000) == 0);
        return count;
    }

    libusb_context* mContext = nullptr;
    libusb_device_handle* mDevice = nullptr;
    std::uint32_t mId = 0;
    std::uint32_t mHandle = 0;
    std::uint32_t mBuffer[cTransferSize / 4] = {};  // three words of header, then the payload
};

template <typename Way>
void Send(benchmark::State& state) {
    // Built outside the timed loop, so that opening the device is not measured. Deleting the
    // previous file is, in both ways, as it is a part of Send.
    Way way;
    for (auto _ : state) {
        way.Send();
    }
    Report(state);
}

template <typename Way>
void Receive(benchmark::State& state) {
    Way way;
    way.Send();
    for (auto _ : state) {
        way.Receive();
    }
    Report(state);
}

void InRealTime(benchmark::internal::Benchmark* run) {
    // Real time, because a transfer mostly waits for USB, and a rate based on processor time would
    // leave the waiting out.
    run->Iterations(cRepeats)->UseRealTime()->Unit(benchmark::kMillisecond);
}

// Benchmarks run in the order of registration and the peak of memory never falls, so the `peak_MB`
// of Receive<PlainLoop_t> includes Send<Library_t> before it.
BENCHMARK(Send<PlainLoop_t>)->Apply(InRealTime);
BENCHMARK(Send<Library_t>)->Apply(InRealTime);
BENCHMARK(Receive<PlainLoop_t>)->Apply(InRealTime);
BENCHMARK(Receive<Library_t>)->Apply(InRealTime);

}  // namespace
