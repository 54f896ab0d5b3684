/*
 * Wraps libusb: lists devices, opens one by its place on the bus, claims an interface and moves
 * data, either in blocking calls or in started transfers. A started transfer stays in `running`
 * until libusb ends it; the callback then shifts it to `ended`, and `Pump` runs its completion.
 * Except for `Open` and `Close`, the methods of a device need one that is open. Closing cancels
 * what still runs and waits for it, because libusb uses the buffers until then.
 */
#include "plat/usb.h"

#include <libusb-1.0/libusb.h>

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

namespace plat::usb {

namespace {

using Clock = std::chrono::steady_clock;

// How long a closing device may take to give its transfers back.
constexpr std::chrono::seconds cPatience(2);
// How long a device may take to answer a standard request.
constexpr unsigned cRequestMilliseconds = 1000;

// Failures are negative in libusb, while zero and counts mean success: the 2 bytes that `IsHalted`
// receives come out as no error.
std::error_code Result(int result) {
    const auto Code = [](std::errc code) { return std::make_error_code(code); };
    if (result >= 0) {
        return {};
    }
    switch (result) {
        case LIBUSB_ERROR_ACCESS:
            return Code(std::errc::permission_denied);
        case LIBUSB_ERROR_BUSY:
            return Code(std::errc::device_or_resource_busy);
        case LIBUSB_ERROR_NO_DEVICE:
            return Code(std::errc::no_such_device);
        case LIBUSB_ERROR_NOT_FOUND:
            return Code(std::errc::no_such_device_or_address);
        case LIBUSB_ERROR_PIPE:
            return Code(std::errc::broken_pipe);
        case LIBUSB_ERROR_TIMEOUT:
            return Code(std::errc::timed_out);
        case LIBUSB_ERROR_OVERFLOW:
            return Code(std::errc::value_too_large);
        case LIBUSB_ERROR_NO_MEM:
            return Code(std::errc::not_enough_memory);
        default:
            return Code(std::errc::io_error);
    }
}

// Goes through the codes of the blocking calls, so a stall is a broken pipe either way. A timeout
// would fall under the default, but `Submit` sets no limit that could run out.
std::error_code Result(libusb_transfer_status status) {
    switch (status) {
        case LIBUSB_TRANSFER_COMPLETED:
            return {};
        case LIBUSB_TRANSFER_CANCELLED:
            return std::make_error_code(std::errc::operation_canceled);
        case LIBUSB_TRANSFER_NO_DEVICE:
            return Result(LIBUSB_ERROR_NO_DEVICE);
        case LIBUSB_TRANSFER_STALL:
            return Result(LIBUSB_ERROR_PIPE);
        case LIBUSB_TRANSFER_OVERFLOW:
            return Result(LIBUSB_ERROR_OVERFLOW);
        default:
            return Result(LIBUSB_ERROR_IO);
    }
}

// One deleter for the four kinds of libusb objects. A unique_ptr does not call it for null, so an
// owner that was never filled frees nothing.
struct Free {
    void operator()(libusb_context* context) const { libusb_exit(context); }
    void operator()(libusb_device_handle* handle) const { libusb_close(handle); }
    void operator()(libusb_config_descriptor* descriptor) const {
        libusb_free_config_descriptor(descriptor);
    }
    void operator()(libusb_transfer* transfer) const { libusb_free_transfer(transfer); }
};
template <typename Object>
using Owned = std::unique_ptr<Object, Free>;

std::error_code Start(Owned<libusb_context>& context) {
    libusb_context* made = nullptr;
    const int result = libusb_init(&made);
    context.reset(made);
    return Result(result);
}

// Bus 1 with ports 2 and 4 gives 1-2.4, the form in which Linux names USB devices in its device
// tree. A root hub has no ports on its way and gives the bus number alone.
std::string PlaceOf(libusb_device* device) {
    std::uint8_t ports[7];  // no device can lie deeper
    const int depth = libusb_get_port_numbers(device, ports, sizeof ports);
    std::string place = std::to_string(libusb_get_bus_number(device));
    for (int i = 0; i < depth; ++i) {
        place += (i == 0 ? "-" : ".") + std::to_string(ports[i]);
    }
    return place;
}

libusb_device_descriptor DescriptorOf(libusb_device* device) {
    libusb_device_descriptor descriptor{};
    libusb_get_device_descriptor(device, &descriptor);  // cannot fail: the system keeps it
    return descriptor;
}

Identity IdentityOf(libusb_device* device) {
    const libusb_device_descriptor descriptor = DescriptorOf(device);
    return {PlaceOf(device), descriptor.idVendor, descriptor.idProduct, descriptor.bcdDevice};
}

template <typename Function>
std::error_code ForEachDevice(libusb_context* context, Function function) {
    libusb_device** devices = nullptr;
    const ssize_t count = libusb_get_device_list(context, &devices);
    // A negative count is a libusb error code, and there is no list to free.
    if (count < 0) {
        return Result(static_cast<int>(count));
    }
    std::for_each(devices, devices + count, function);
    // Also drops the list's hold on each device, so the function must not keep the pointer. An
    // opened handle has a hold of its own.
    libusb_free_device_list(devices, true);
    return {};
}

// The cast needs `Endpoint::Kind` to number its kinds as the descriptor's type bits do. The top
// bit of the address is the direction: 0x81 is endpoint 1, inwards. A packet size field of 0x1400
// gives 1024 bytes once the packet count is masked off.
std::vector<Endpoint> EndpointsOf(const libusb_interface_descriptor& interface) {
    constexpr unsigned cBytesOfPacketSize = 0x7FF;  // the other bits count packets
    std::vector<Endpoint> endpoints;
    for (int i = 0; i < interface.bNumEndpoints; ++i) {
        const libusb_endpoint_descriptor& endpoint = interface.endpoint[i];
        endpoints.push_back(
            {endpoint.bEndpointAddress,
             static_cast<Endpoint::Kind>(endpoint.bmAttributes & LIBUSB_TRANSFER_TYPE_MASK),
             (endpoint.bEndpointAddress & LIBUSB_ENDPOINT_DIR_MASK) == LIBUSB_ENDPOINT_IN,
             static_cast<std::uint16_t>(endpoint.wMaxPacketSize & cBytesOfPacketSize)});
    }
    return endpoints;
}

// The index counts configurations from 0. It is not the number that selects one, which is the
// descriptor's bConfigurationValue.
std::error_code ReadConfiguration(libusb_device_handle* handle, int index,
                                  Owned<libusb_config_descriptor>& configuration) {
    libusb_config_descriptor* descriptor = nullptr;
    const int result = libusb_get_config_descriptor(libusb_get_device(handle),
                                                    static_cast<std::uint8_t>(index), &descriptor);
    configuration.reset(descriptor);
    return Result(result);
}

// A string descriptor is its length in bytes, its type, and 16-bit units.
std::u16string ReadUnits(libusb_device_handle* handle, std::uint8_t index, std::uint16_t language) {
    // The length is a single byte, so no string descriptor can be longer than this.
    unsigned char bytes[255] = {};
    const int count = libusb_get_string_descriptor(handle, index, language, bytes, sizeof bytes);
    std::u16string units;
    // Stops at the shorter of what arrived and what the descriptor says of itself: with 6 bytes, i
    // is 2 and then 4, which makes two units. A failed call has a negative count and leaves the
    // text empty.
    for (int i = 2; i + 1 < std::min<int>(count, bytes[0]); i += 2) {
        // The low byte comes first: 0x41 0x00 is the letter A.
        units += static_cast<char16_t>(bytes[i] | bytes[i + 1] << 8);
    }
    return units;
}

// Index 0 stands for no text; the descriptor of that index lists the languages.
std::u16string ReadText(libusb_device_handle* handle, std::uint8_t index) {
    if (index == 0) {
        return {};
    }
    // Language numbers are 16-bit units too, so the same reader serves. The first language listed
    // is used; without one there is no text to ask for.
    const std::u16string languages = ReadUnits(handle, 0, 0);
    return languages.empty() ? std::u16string() : ReadUnits(handle, index, languages.front());
}

// Frees the interface of the system's own driver. When that fails, `Claim` will tell.
void TakeFromSystem(libusb_device_handle* handle, int interface) {
    // 1 means that a driver is active; 0 and the negative errors both leave the interface as it
    // is.
    if (libusb_kernel_driver_active(handle, interface) == 1) {
        libusb_detach_kernel_driver(handle, interface);
    }
}

// The system refuses as busy while an interface is in use. That does no harm if the wanted
// configuration is already the active one, so this counts as success; otherwise the first error
// stands.
std::error_code SetConfiguration(libusb_device_handle* handle, int value) {
    const int result = libusb_set_configuration(handle, value);
    int active = 0;
    if (result == LIBUSB_ERROR_BUSY && libusb_get_configuration(handle, &active) == 0 &&
        active == value) {
        return {};
    }
    return Result(result);
}

}  // namespace

std::error_code List(std::vector<Identity>& devices) {
    Owned<libusb_context> context;
    if (const auto error = Start(context)) {
        return error;
    }
    std::vector<Identity> found;
    const auto error = ForEachDevice(
        context.get(), [&](libusb_device* device) { found.push_back(IdentityOf(device)); });
    // After an error the caller's list keeps what it held.
    if (!error) {
        devices = std::move(found);
    }
    return error;
}

struct Device::Impl {
    // All that a transfer needs while it is under way. libusb holds a bare pointer into `bytes`,
    // so moving this object must not change the buffer's address.
    struct Running {
        Owned<libusb_transfer> transfer;
        Bytes bytes;
        Completion done;
    };

    std::error_code Submit(const Endpoint& endpoint, Bytes bytes, Completion done);
    static void OnEnd(libusb_transfer* transfer);
    std::error_code HandleEvents(Milliseconds limit);
    bool GiveUpTransfers();
    std::error_code Configure(int configuration, int interfaceNumber);
    std::error_code Take(int interfaceNumber, std::vector<Endpoint> itsEndpoints);

    Identity identity;
    std::optional<int> interface;  // once claimed
    std::vector<Endpoint> endpoints;
    // Members are destroyed from the last to the first: transfers go before the handle, and the
    // handle before the context it belongs to.
    Owned<libusb_context> context;
    Owned<libusb_device_handle> handle;
    std::map<libusb_transfer*, Running> running;
    std::vector<Running> ended;  // completion still to be run
};

std::error_code Device::Impl::Submit(const Endpoint& endpoint, Bytes bytes, Completion done) {
    Running started{Owned<libusb_transfer>(libusb_alloc_transfer(0)), std::move(bytes),
                    std::move(done)};
    libusb_transfer* const transfer = started.transfer.get();
    if (transfer == nullptr) {
        return std::make_error_code(std::errc::not_enough_memory);
    }
    const auto Fill = endpoint.kind == Endpoint::Kind::Interrupt ? libusb_fill_interrupt_transfer
                                                                 : libusb_fill_bulk_transfer;
    // The final 0 means no time limit: the transfer ends by itself or by being cancelled. `OnEnd`
    // gets `this` back as user_data, so the Impl must stay at its address while transfers run.
    Fill(transfer, handle.get(), endpoint.address, started.bytes.data(),
         static_cast<int>(started.bytes.size()), OnEnd, this, 0);
    const auto error = Result(libusb_submit_transfer(transfer));
    if (!error) {
        // In time for `OnEnd`, which libusb calls only while events are handled. For that, no
        // other thread may handle events of this device meanwhile. If submitting failed, the
        // transfer is dropped here and its completion never runs.
        running.emplace(transfer, std::move(started));
    }
    return error;
}

// Runs inside the USB library, which must not see exceptions nor be called again: the completion
// waits until `Pump` is out of there.
void Device::Impl::OnEnd(libusb_transfer* transfer) {
    Impl& device = *static_cast<Impl*>(transfer->user_data);
    // Moved and not erased, since `Pump` still reads the status, the length and the bytes.
    device.ended.push_back(std::move(device.running.extract(transfer).mapped()));
}

// Splits the limit for timeval: 1500 ms become 1 s and 500000 µs. A wait that was cut short is no
// error; the caller merely finds that less has ended.
std::error_code Device::Impl::HandleEvents(Milliseconds limit) {
    const auto microseconds = std::chrono::microseconds(limit).count();
    timeval time{static_cast<time_t>(microseconds / 1000000),
                 static_cast<suseconds_t>(microseconds % 1000000)};
    const int result = libusb_handle_events_timeout_completed(context.get(), &time, nullptr);
    return result == LIBUSB_ERROR_INTERRUPTED ? std::error_code() : Result(result);
}

// Whether all came back: the USB library still writes to those that did not.
bool Device::Impl::GiveUpTransfers() {
    // Cancelling only asks. Each transfer still comes back through `OnEnd` while events are
    // handled, so `running` does not change during this loop.
    for (const auto& [transfer, started] : running) {
        libusb_cancel_transfer(transfer);
    }
    const auto end = Clock::now() + cPatience;
    for (bool isLate = false; !running.empty() && !isLate;) {
        isLate = Clock::now() >= end;  // a last look, since the program may have stood still
        // Short waits let the deadline be checked: with a patience of 2 s, the last look comes
        // after about 2.1 s at the latest if the waits keep to their limit.
        HandleEvents(Milliseconds(isLate ? 0 : 100));
    }
    return running.empty();
}

std::error_code Device::Impl::Configure(int configuration, int interfaceNumber) {
    TakeFromSystem(handle.get(), interfaceNumber);  // a driver in the way forbids it
    return SetConfiguration(handle.get(), configuration);
}

std::error_code Device::Impl::Take(int interfaceNumber, std::vector<Endpoint> itsEndpoints) {
    TakeFromSystem(handle.get(), interfaceNumber);  // a new configuration brings drivers back
    if (const int result = libusb_claim_interface(handle.get(), interfaceNumber)) {
        return Result(result);
    }
    // Set only once the claim has succeeded, because `Close` releases whatever stands here.
    interface = interfaceNumber;
    endpoints = std::move(itsEndpoints);
    return {};
}

Device::Device() = default;

Device::~Device() {
    Close();
}

// The device held before is closed first and stays closed even if this fails. The new one is built
// aside and becomes `mImpl` only when open, so a failure leaves no half-opened device.
std::error_code Device::Open(const std::string& place) {
    Close();
    auto opened = std::make_unique<Impl>();
    if (const auto error = Start(opened->context)) {
        return error;
    }
    // Stands if no device has the wanted place.
    auto result = std::make_error_code(std::errc::no_such_device);
    const auto error = ForEachDevice(opened->context.get(), [&](libusb_device* device) {
        if (PlaceOf(device) == place) {
            libusb_device_handle* handle = nullptr;
            result = Result(libusb_open(device, &handle));
            opened->handle.reset(handle);
            opened->identity = IdentityOf(device);
        }
    });
    if (error || result) {
        return error ? error : result;
    }
    mImpl = std::move(opened);
    return {};
}

const Identity& Device::Who() const {
    return mImpl->identity;
}

// A device without a name and one that fails to answer both give an empty text.
std::u16string Device::ProductName() {
    libusb_device_handle* const handle = mImpl->handle.get();
    return ReadText(handle, DescriptorOf(libusb_get_device(handle)).iProduct);
}

std::u16string Device::SerialNumber() {
    libusb_device_handle* const handle = mImpl->handle.get();
    return ReadText(handle, DescriptorOf(libusb_get_device(handle)).iSerialNumber);
}

// Gives one entry for each alternate setting, in all configurations: two interfaces, one of them
// with two settings, make three entries. An unreadable configuration ends the search and leaves
// the caller's list untouched.
std::error_code Device::ListInterfaces(std::vector<Interface>& interfaces) {
    libusb_device_handle* const handle = mImpl->handle.get();
    std::vector<Interface> found;
    for (int i = 0; i < DescriptorOf(libusb_get_device(handle)).bNumConfigurations; ++i) {
        Owned<libusb_config_descriptor> configuration;
        if (const auto error = ReadConfiguration(handle, i, configuration)) {
            return error;
        }
        for (const auto& each :
             std::span(configuration->interface, configuration->bNumInterfaces)) {
            for (const auto& setting : std::span(each.altsetting, each.num_altsetting)) {
                found.push_back({configuration->bConfigurationValue, setting.bInterfaceNumber,
                                 setting.bAlternateSetting, ReadText(handle, setting.iInterface),
                                 EndpointsOf(setting)});
            }
        }
    }
    interfaces = std::move(found);
    return {};
}

std::error_code Device::Claim() {
    Owned<libusb_config_descriptor> configuration;
    if (const auto error = ReadConfiguration(mImpl->handle.get(), 0, configuration)) {
        return error;
    }
    // The first interface and its first setting are used below, so both must exist.
    if (configuration->bNumInterfaces == 0 || configuration->interface[0].num_altsetting == 0) {
        return std::make_error_code(std::errc::no_such_device_or_address);
    }
    const libusb_interface_descriptor& first = configuration->interface[0].altsetting[0];
    // Sets the configuration even if it is active already, which libusb turns into a light reset
    // of the device. The other `Claim` leaves an active configuration alone.
    const auto error = mImpl->Configure(configuration->bConfigurationValue, first.bInterfaceNumber);
    return error ? error : mImpl->Take(first.bInterfaceNumber, EndpointsOf(first));
}

std::error_code Device::Claim(const Interface& interface) {
    libusb_device_handle* const handle = mImpl->handle.get();
    std::error_code error;
    int active = 0;
    // If the active configuration cannot be read, it is set as though it were a different one.
    if (libusb_get_configuration(handle, &active) != 0 || active != interface.configuration) {
        error = mImpl->Configure(interface.configuration, interface.number);
    }
    if (!error) {
        error = mImpl->Take(interface.number, interface.endpoints);
    }
    // An alternate setting can be chosen only on a claimed interface, hence after `Take`. If this
    // fails, the interface remains claimed until `Close`.
    if (!error && interface.setting != 0) {
        error =
            Result(libusb_set_interface_alt_setting(handle, interface.number, interface.setting));
    }
    return error;
}

const std::vector<Endpoint>& Device::Endpoints() const {
    return mImpl->endpoints;
}

std::error_code Device::StartRead(const Endpoint& endpoint, std::size_t count, Completion done) {
    return mImpl->Submit(endpoint, Bytes(count), std::move(done));
}

std::error_code Device::StartWrite(const Endpoint& endpoint, Bytes bytes, Completion done) {
    return mImpl->Submit(endpoint, std::move(bytes), std::move(done));
}

// Runs the completions on the caller's thread. The returned error concerns only the handling of
// events; how a transfer went is told to its completion. `ended` is set in either case.
std::error_code Device::Pump(Milliseconds limit, int& ended) {
    // Blocking calls such as `Transfer` handle events as well and may already have ended some
    // transfers. Those should not wait for further events, so the limit is then 0.
    const auto error = mImpl->HandleEvents(mImpl->ended.empty() ? limit : Milliseconds(0));
    // Taken out first, because a completion may call the device again and so add to `ended` while
    // the loop runs.
    const auto transfers = std::exchange(mImpl->ended, {});
    for (const Impl::Running& transfer : transfers) {
        // May be less than asked for: if 10 bytes came of 64, the completion sees those 10.
        const std::size_t count = transfer.transfer->actual_length;
        transfer.done(Result(transfer.transfer->status), std::span(transfer.bytes).first(count));
    }
    ended = static_cast<int>(transfers.size());
    return error;
}

std::error_code Device::Transfer(const Endpoint& endpoint, std::span<std::uint8_t> buffer,
                                 Milliseconds limit, std::size_t& count) {
    int transferred = 0;
    const auto milliseconds = std::max<Milliseconds::rep>(limit.count(), 1);  // 0 waits for ever
    const int result = libusb_bulk_transfer(mImpl->handle.get(), endpoint.address, buffer.data(),
                                            static_cast<int>(buffer.size()), &transferred,
                                            static_cast<unsigned>(milliseconds));
    // Set after a failure too, since some bytes may have passed before a timeout.
    count = transferred;
    return Result(result);
}

// The request type is 0x80 | 0x02 = 0x82: inwards, addressed to an endpoint. The answer has two
// bytes, low one first, so 01 00 means halted. After an error `isHalted` keeps its value.
std::error_code Device::IsHalted(const Endpoint& endpoint, bool& isHalted) {
    constexpr std::uint8_t cAskEndpoint = int{LIBUSB_ENDPOINT_IN} | int{LIBUSB_RECIPIENT_ENDPOINT};
    constexpr unsigned char cHaltBit = 1;
    unsigned char status[2] = {};
    const auto error = Result(
        libusb_control_transfer(mImpl->handle.get(), cAskEndpoint, LIBUSB_REQUEST_GET_STATUS, 0,
                                endpoint.address, status, sizeof status, cRequestMilliseconds));
    if (!error) {
        isHalted = (status[0] & cHaltBit) != 0;
    }
    return error;
}

std::error_code Device::ClearHalt(const Endpoint& endpoint) {
    return Result(libusb_clear_halt(mImpl->handle.get(), endpoint.address));
}

// If the device comes back changed, libusb reports it as not found, and the handle is of no more
// use: the device must be closed and opened anew.
std::error_code Device::Reset() {
    return Result(libusb_reset_device(mImpl->handle.get()));
}

// Does nothing when no device is open. Completions that have not run by now never will, those of
// the transfers cancelled here included.
void Device::Close() {
    if (!mImpl) {
        return;
    }
    if (!mImpl->GiveUpTransfers()) {
        mImpl.release();  // nobody may free what the system still works on
        return;
    }
    if (mImpl->interface) {
        libusb_release_interface(mImpl->handle.get(), *mImpl->interface);
    }
    mImpl.reset();
}

}  // namespace plat::usb
