/*
 * Runs the USB layer against emulated devices, whose behaviour is set by short scripts. A test
 * opens the device by its socket, claims an interface, and then starts transfers or waits for
 * single ones. Started transfers finish only while the test pumps the device, and their
 * completions file the results in lists that the test inspects afterwards. An error code counts as
 * true when it holds an error, so ASSERT_FALSE around a call means that it succeeded.
 */
#include "plat/usb.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "plat/maker.h"
#include "support/emulated_mtp_device.h"
#include "support/emulated_unit.h"

using plat::usb::Bytes;
using plat::usb::Device;
using plat::usb::Milliseconds;

namespace {

// The unit of the tests has these endpoints.
enum { cInterrupt, cOut, cIn };

// Twelve bytes that are zero except for the id in the fifth.
Bytes Packet(std::uint8_t id) {
    return {0, 0, 0, 0, id, 0, 0, 0, 0, 0, 0, 0};
}

struct Ended {
    std::error_code error;
    Bytes bytes;
};

// The completion keeps a reference to the list, so the list must live until the transfer has ended
// or the device is closed. The bytes are copied, as a span owns nothing.
Device::Completion Into(std::vector<Ended>& list) {
    return [&list](std::error_code error, std::span<const std::uint8_t> bytes) {
        list.push_back({error, Bytes(bytes.begin(), bytes.end())});
    };
}

// Pumps in steps of 1 ms until the list has an entry, and gives up after ten seconds so that a
// lost transfer fails the test instead of hanging it. A list that is filled already passes without
// pumping, so the order in which transfers end does not matter to callers.
void PumpUntilOne(Device& device, const std::vector<Ended>& list) {
    int ended = 0;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (list.empty() && std::chrono::steady_clock::now() < end) {
        ASSERT_FALSE(device.Pump(Milliseconds(1), ended));
    }
    ASSERT_EQ(1u, list.size());
}

// Endpoints belong to the claimed interface, so they are counted only after Claim. The tests index
// them by the enumeration above.
void OpenAndClaim(Device& device) {
    ASSERT_FALSE(device.Open("1-2.3"));
    ASSERT_FALSE(device.Claim());
    ASSERT_EQ(3u, device.Endpoints().size());
}

}  // namespace

TEST(Usb, NamesDevicesByTheirSocket) {
    EmulatedUnit_t unit;
    unit.Run([] {
        std::vector<plat::usb::Identity> devices;
        ASSERT_FALSE(plat::usb::List(devices));
        const auto found = std::find_if(devices.begin(), devices.end(), [](const auto& device) {
            return device.vendor == plat::maker::gcUsbVendorId;
        });
        ASSERT_NE(devices.end(), found);
        EXPECT_EQ("1-2.3", found->place);
        EXPECT_EQ(3, found->product);
        EXPECT_EQ(1, found->release);

        Device device;
        // The neighbouring socket is empty, which shows up on opening and not only on claiming.
        EXPECT_EQ(std::errc::no_such_device, device.Open("1-2.4"));
    });
}

TEST(Usb, TransfersRunSideBySide) {
    EmulatedUnit_t unit("on 0.5\n interrupt 0011\n bulk 22");
    unit.Run([] {
        Device device;
        OpenAndClaim(device);
        std::vector<Ended> interrupt;
        std::vector<Ended> bulk;
        std::vector<Ended> written;
        // Both reads are pending before the packet goes out, so three transfers are under way at
        // once on different endpoints.
        ASSERT_FALSE(device.StartRead(device.Endpoints()[cInterrupt], 4096, Into(interrupt)));
        ASSERT_FALSE(device.StartRead(device.Endpoints()[cIn], 4096, Into(bulk)));
        ASSERT_FALSE(device.StartWrite(device.Endpoints()[cOut], Packet(5), Into(written)));
        PumpUntilOne(device, written);
        PumpUntilOne(device, interrupt);
        PumpUntilOne(device, bulk);
        // The completion of a write hands back the bytes that were sent.
        EXPECT_EQ(Packet(5), written[0].bytes);
        EXPECT_EQ((Bytes{0, 0x11}), interrupt[0].bytes);
        EXPECT_EQ(Bytes{0x22}, bulk[0].bytes);
    });
}

TEST(Usb, WaitsForOneTransferAtMostAsLongAsItMay) {
    EmulatedUnit_t unit("on 0.5\n bulk 2233");
    unit.Run([] {
        Device device;
        OpenAndClaim(device);
        Bytes buffer(64);
        std::size_t count = 0;
        // Nothing has been written yet, so the read runs out of time. The same read succeeds after
        // the packet below, which also shows that a timeout leaves the endpoint usable.
        EXPECT_EQ(std::errc::timed_out,
                  device.Transfer(device.Endpoints()[cIn], buffer, Milliseconds(20), count));
        Bytes packet = Packet(5);
        EXPECT_FALSE(device.Transfer(device.Endpoints()[cOut], packet, Milliseconds(5000), count));
        EXPECT_EQ(packet.size(), count);
        EXPECT_FALSE(device.Transfer(device.Endpoints()[cIn], buffer, Milliseconds(5000), count));
        // The answer is shorter than the buffer of 64 bytes: the transfer ends with the device's
        // two bytes, and the count tells how many are valid.
        EXPECT_EQ(2u, count);
        EXPECT_EQ(0x33, buffer[1]);
    });
}

TEST(Usb, BelongsToOneProgramAtATime) {
    EmulatedUnit_t unit;
    unit.Run([] {
        Device first;
        OpenAndClaim(first);
        Device second;
        // Opening does not compete for the device; only the claim fails while the first object
        // holds it.
        ASSERT_FALSE(second.Open("1-2.3"));
        EXPECT_EQ(std::errc::device_or_resource_busy, second.Claim());
        first.Close();
        EXPECT_FALSE(second.Claim());
    });
}

TEST(Usb, ClosingEndsTransfersWithoutTheirCompletions) {
    EmulatedUnit_t unit;
    unit.Run([&] {
        Device device;
        OpenAndClaim(device);
        std::vector<Ended> read;
        // No packet is sent, so this read is still pending when the device is closed.
        ASSERT_FALSE(device.StartRead(device.Endpoints()[cIn], 4096, Into(read)));
        device.Close();
        EXPECT_TRUE(read.empty());
        EXPECT_EQ("plugged 2\nclaimed\nreleased\n", unit.Transcript());
    });
}

TEST(Usb, APulledPlugEndsTransfers) {
    EmulatedUnit_t unit("on 0.5\n vanish\n wait 50\n return");
    unit.Run([] {
        Device device;
        OpenAndClaim(device);
        std::vector<Ended> read;
        std::vector<Ended> written;
        ASSERT_FALSE(device.StartRead(device.Endpoints()[cIn], 4096, Into(read)));
        ASSERT_FALSE(device.StartWrite(device.Endpoints()[cOut], Packet(5), Into(written)));
        PumpUntilOne(device, read);
        // Only the read's result is checked; the write may have finished before the plug was
        // pulled.
        EXPECT_EQ(std::errc::no_such_device, read[0].error);

        // The same socket, though the device has a new address now.
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        // Tries again until the device is back. Claim is reached only when Open has succeeded,
        // because || stops at the first error.
        while ((device.Open("1-2.3") || device.Claim()) && std::chrono::steady_clock::now() < end) {
        }
        EXPECT_EQ(3u, device.Endpoints().size());
    });
}

TEST(Usb, TellsNamesAndClaimsTheInterfaceThatIsAskedFor) {
    EmulatedMtpDevice_t emulated("product Montée \n second-interface \n on OpenSession stall");
    emulated.Run([&] {
        Device device;
        ASSERT_FALSE(device.Open("1-2.3"));
        EXPECT_TRUE(device.ProductName() == u"Montée");
        EXPECT_TRUE(device.SerialNumber() == u"3A91");
        std::vector<plat::usb::Interface> interfaces;
        ASSERT_FALSE(device.ListInterfaces(interfaces));
        ASSERT_EQ(2u, interfaces.size());
        EXPECT_TRUE(interfaces[0].name.empty() && interfaces[1].name == u"MTP");
        // Claims the second interface, while Claim without an argument would take the first.
        ASSERT_FALSE(device.Claim(interfaces[1]));

        const plat::usb::Endpoint in = device.Endpoints().at(0);
        Bytes openSession = {16, 0, 0, 0, 1, 0, 2, 0x10, 1, 0, 0, 0, 1, 0, 0, 0};
        std::size_t count = 0;
        ASSERT_FALSE(
            device.Transfer(device.Endpoints().at(1), openSession, Milliseconds(10000), count));
        Bytes answer(in.packetSize);
        // The script stalls on the command, so the write above succeeds and the halt shows only
        // when the answer is read.
        EXPECT_EQ(std::errc::broken_pipe, device.Transfer(in, answer, Milliseconds(10000), count));
        bool isHalted = false;
        // The call stands first so that && reads the flag only after it was filled in, and only
        // when the call succeeded.
        EXPECT_TRUE(!device.IsHalted(in, isHalted) && isHalted);
        EXPECT_FALSE(device.ClearHalt(in));
        EXPECT_TRUE(!device.IsHalted(in, isHalted) && !isHalted);
        EXPECT_FALSE(device.Reset());
        EXPECT_THAT(emulated.Transcript(), testing::HasSubstr("reset\n"));
    });
}
