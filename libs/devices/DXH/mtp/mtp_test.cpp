/*
 * Checks how storages of an MTP device are found, kept and changed, against an emulated device
 * whose files lie in folders on the host. A test sets the emulator up with lines of text, puts
 * files into its folders behind the program's back, and then works through commands given to Probe
 * or, within Run, through the device manager. Tell changes the device or arranges trouble for a
 * named MTP operation. The manager is shared by the whole program, so some tests erase its devices
 * to start afresh. Results are judged by the device's folders, its transcript and the errors
 * thrown.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <future>
#include <set>

#include "DSK/media.h"
#include "DXH/exception.h"
#include "DXH/finding/finders.h"
#include "DXH/mtp/mtp_device_manager.h"
#include "DXH/mtp/mtp_devices.h"
#include "DXH/testing.h"
#include "FIL/error.h"
#include "FIL/file.h"
#include "TUI/message_box.h"
#include "WIN/files/folders.h"
#include "plat/fs.h"
#include "plat/maker.h"
#include "plat/utf8.h"
#include "support/emulated_mtp_device.h"
#include "support/probe.h"
#include "support/varied_bytes.h"

namespace {

namespace fs = std::filesystem;
using dxh::testing::Replaced;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::UnorderedElementsAre;

// Each line gives a storage's id, its kind, the host folder that holds its files, and its label.
// So inner/a and card/a name files on the device, while a path outside these folders is a plain
// local file.
const std::string cStorages = "storage 0x10001 3 inner Memory\nstorage 0x20001 4 card Card\n";
// The unit id lies above 2147483647, the largest signed 32-bit number, but still fits an unsigned
// one, so a signed conversion on the way would show.
const std::string cDescription =
    std::string("<Device xmlns='http://") + plat::maker::gcSchemaHost +
    "/xmlschemas/BrelkoDevice/v2'><Model><PartNumber>006-B0412-00</PartNumber>"
    "<SoftwareVersion>420</SoftwareVersion><Description>Montée 20</Description></Model>"
    "<Id>3900000000</Id></Device>";
// 131073 (0x20001) comes before 65537 (0x10001) when compared as text, since '1' sorts before '6';
// so the card is first although its number is larger.
enum { cCard, cInner };  // in lists, which sort the ids as texts
constexpr char cDescriptionPath[] = "inner/BRELKO/BrelkoDevice.xml";

// Looks at the device anew in each call. Tests use it not just for the list but also to let
// objects they already hold see what has changed on the device.
dxh::Devices_t Search() {
    return dxh::MtpDeviceManager().SearchDevices();
}

std::wstring Wide(const std::string& text) {
    return plat::ReadableWide(text);
}

std::vector<std::wstring> Found(const dxh::DeviceXferIntf_t& files, const std::wstring& pattern) {
    std::vector<std::wstring> found;
    files.RecursiveFindFiles(pattern, found);
    return found;
}

// For a path that ends in a separator, parent_path takes off just that: x/Recovered/ becomes
// x/Recovered, which then compares equal to the parent of a file in the folder.
fs::path RecoveredFolder() {
    return fs::path(plat::ReadableUtf8(win::AppDataPath(L"Recovered"))).parent_path();
}

// The test framework makes a new fixture for each test, so a cancel request set in one does not
// reach the next.
class Mtp : public testing::Test {
protected:
    // Sends the local file named new, which a test must have put there before. The source is
    // opened in each call, so a repeated send starts at its first byte again.
    void SendNew(const EmulatedMtpDevice_t& device, const dxh::DeviceXferIntf_t& files,
                 const std::wstring& path) {
        fil::File_t source(Wide(device.Path("new")));
        files.SendFile(source, path, mProgress, mCancel);
    }

    dxh::TransferProgress_t mProgress;
    thr::CancelRequestedFunctor_t mCancel;
};

// Runs one command of each sort and compares the whole answer, in which an empty line ends the
// part of each command. The names in the commands differ in case from those on the card, as old
// for Old, and must still be found.
TEST_F(Mtp, ProbeListsAndChangesFiles) {
    // The phantoms have names that can't be a single file name, and the listing at the end must
    // show neither. The zone in the date counts: 23:59:59 at +0200 is expected as 21:59:59Z.
    EmulatedMtpDevice_t device(cStorages +
                               "capacity 0x20001 1000\nphantom 0x20001 ..\nphantom 0x20001 a/b\n"
                               "date 20240131T235959+0200");
    device.Put(cDescriptionPath, cDescription);
    device.Put("card/Id.txt", "0123456789");
    device.Put("card/Old/Deep/a.GPX", "abc");
    device.Put("card/Old/b.fit", "");
    device.Put("source", "12345");
    // 131073 is 0x20001 in decimal. The first rename changes nothing but case, and the second has
    // no folder in its target, so it moves the file to the root and leaves New empty.
    const std::string answers = device.Probe(
        "mtp list\nmtp files 131073 *.gpx\nmtp remove 131073 old\n"
        "mtp send 131073 " +
        device.Path("source") +
        " New/ok.txt\n"
        "mtp rename 131073 new/ok.txt new/OK.txt\nmtp rename 131073 new/ok.txt moved.txt\n"
        "mtp receive 131073 moved.txt " +
        device.Path("range") + " 1 3\nmtp files 131073 *\n");
    // The card's files take 10 + 3 + 0 = 13 of its 1000 bytes, which leaves 987; the file named
    // source lies outside the card and doesn't count.
    EXPECT_EQ("131073\tmedia\tSummit 7 Card\t987\t1000\n65537\tstorage\tMontée 20\t" +
                  std::to_string(1000000000 - cDescription.size()) +
                  "\t1000000000\n\n"
                  "Old/Deep/a.GPX\t3\t2024-01-31T21:59:59Z\n\nok\n\nok\n\nok\n\nok\n\nok\n\n"
                  "Id.txt\t10\t2024-01-31T21:59:59Z\nmoved.txt\t5\t2024-01-31T21:59:59Z\n\n",
              answers);
    // The range was asked for as offset 1 and length 3, which takes 234 out of 12345.
    EXPECT_EQ("234", device.Content("range"));
    EXPECT_EQ("12345", device.Content("card/moved.txt"));
    EXPECT_TRUE(!fs::exists(device.Path("card/Old")) && fs::is_empty(device.Path("card/New")));
    // Numbers in the transcript are little-endian, as MTP sends them: 10000000 is a length of 16
    // bytes, and 0210 the operation code 0x1002. The transaction number, 1 for OpenSession, has
    // gone up to 2 for GetStorageIDs.
    EXPECT_THAT(
        device.Transcript(),
        ContainsRegex("^claimed\n> OpenSession 10000000 0100 0210 01000000 01000000\n"
                      "<[^>]*> GetStorageIDs 0c000000 0100 0410 02000000\n.*> CloseSession"));
}

// Sends files and fetches them back under the same name on the card, so that from the second size
// on each send also replaces the file before it. The manners change how the emulated device ends
// or divides its data.
TEST_F(Mtp, ProbeMovesFilesOfEverySizeThereAndBack) {
    // With the 12 bytes of a container's header, 500, 1012 and 4084 make 512, 1024 and 4096, which
    // are whole USB packets of 512 bytes. A transfer that ends so has no short packet to mark its
    // end. 499 and 501 lie on either side of such a size, and 0 leaves the header alone.
    const int sizes[] = {0, 1, 499, 500, 501, 1012, 4084, 4096, 1000000};
    for (const std::string manner : {"", "no-empty-packet", "split"}) {
        EmulatedMtpDevice_t device("storage 1 4 card Card\n" + manner);
        std::string commands;
        for (const int size : sizes) {
            const std::string name = std::to_string(size);
            device.Put(name, VariedBytes(size));
            // The manner is part of the copy's name, so a copy from an earlier round can't pass
            // for one that was not written in this round.
            commands += "mtp send 1 " + device.Path(name) + " file\nmtp receive 1 file " +
                        device.Path(manner + "-back-" + name) + "\n";
        }
        EXPECT_THAT(device.Probe(commands), Not(HasSubstr("error")));
        for (const int size : sizes) {
            // Compared inside EXPECT_TRUE, because EXPECT_EQ would print up to a million bytes on
            // a difference.
            EXPECT_TRUE(device.Content(manner + "-back-" + std::to_string(size)) ==
                        VariedBytes(size))
                << manner << " " << size;
        }
    }
}

// Three commands fail in a row, each for another reason, and the fourth must still be answered.
// The failures may leave neither a partial local copy nor a new object on the card, and the old
// a/file keeps its 5000 bytes.
TEST_F(Mtp, ProbeReportsFailuresAndGoesOn) {
    // The lines with none let an operation pass, so the stall meets a later GetObject. A date
    // without a zone is expected unchanged with a Z, unlike the one with +0200 in the first test.
    EmulatedMtpDevice_t device(
        "storage 1 4 card Card\ncapacity 1 9000\ndate 20240131T235959\non GetObject none\n"
        "on GetObject none\n"
        "on GetObject stall 2\non SendObject refuse 0x2002");
    device.Put("card/Id.txt", "x");
    device.Put("card/a/file", VariedBytes(5000));
    device.Put("large", VariedBytes(9000));
    const std::string answers =
        device.Probe("mtp receive 1 a/file " + device.Path("local/copy") + "\nmtp send 1 " +
                     device.Path("card/Id.txt") + " new\nmtp send 1 " + device.Path("large") +
                     " a/file\nmtp files 1 *\n");
    EXPECT_THAT(answers,
                ContainsRegex("^(error\tdxh::CommunicationsError_t[^\n]*\n\n){3}"
                              "Id.txt\t1\t2024-01-31T23:59:59Z\na/file\t5000\t[^\n]*\n\n$"));
    // Even without the old a/file, the card would have 9000 - 1 = 8999 bytes free, one too few for
    // the 9000 of the file named large.
    EXPECT_THAT(answers, HasSubstr("There isn't enough room on Summit 7."));
    EXPECT_TRUE(fs::is_empty(device.Path("local")));
    // 0300 0220 is a response with the code 0x2002, the refusal of the data. What the refused send
    // has left is first looked at again and then deleted, so that a number that now belongs to
    // another file would be noticed.
    EXPECT_THAT(device.Transcript(),
                ContainsRegex("0300 0220 [^\n]*\n> GetObjectInfo[^>]*> DeleteObject"));
}

// Puts 5000 files into each of two folders that a search has no need to open. If it walked through
// them, the number of requests would grow with the files.
TEST_F(Mtp, ASearchListsOnlyTheRootsAndTheMakersFolder) {
    EmulatedMtpDevice_t device(cStorages);
    device.Put(cDescriptionPath, cDescription);
    for (int i = 0; i < 10000; ++i) {
        device.Put((i % 2 == 0 ? "inner/Music/" : "card/DCIM/") + std::to_string(i), "");
    }
    device.Probe("mtp list\nmtp list\n");
    const std::string transcript = device.Transcript();
    // Requests are marked with '>' in the transcript, and the limit is for both lists together.
    // The message shows just the start, as the transcript could be very long.
    EXPECT_LT(std::ranges::count(transcript, '>'), 70) << transcript.substr(0, 5000);
}

// Follows both storages through the finders that the program uses, then damages the description
// and searches again. The card object from the first search is still used after that.
TEST_F(Mtp, StoragesBecomeDevicesThatOutliveSearches) {
    EmulatedMtpDevice_t device(cStorages);
    device.Run([&] {
        device.Put(cDescriptionPath, cDescription);
        dxh::Devices_t devices;
        dxh::AppendAvailableDevices(devices, *dxh::GetAllFinders(), tui::DummyMessageBox(), true,
                                    false);
        dxh::RemoveReadOnlyMediaWithNoMaps(devices);
        // Stops the test on a wrong count, as the indexes used below would otherwise reach past
        // the list.
        ASSERT_EQ(2u, devices.size());
        const auto& card = devices[cCard]->GetIntf<dxh::MtpRemovableMedia_t>();
        EXPECT_EQ(3900000000u, devices[cInner]->ReceiveUnitId());
        // The unique id is the key of the MTP device, a slash, and the storage's number in
        // decimal.
        EXPECT_EQ(L"1-2.3#3A91/131073", card.UniqueId());
        // The test has put no Id.txt on the card, so the search has written this one, and the
        // object must know the same id.
        EXPECT_THAT(device.Content("card/Id.txt"),
                    HasSubstr(plat::ReadableUtf8(card.UniqueDeviceId().cardId.GetValue())));
        EXPECT_EQ((dxh::Capabilities_t{0,  1,  2,  3,  6,  7,  8,  9,  10, 11, 12,
                                       13, 14, 15, 16, 19, 20, 33, 44, 70, 71}),
                  card.Capabilities());
        EXPECT_TRUE(devices.ParentDevice(cCard).Equal(cInner));
        EXPECT_EQ(devices[cInner].Get(), dxh::MtpParentDevice(card).Get());

        // Cuts the end tag </Device> short to </De. The text is no longer valid XML, but the part
        // number before it is whole and can still be told.
        device.Put(cDescriptionPath, cDescription.substr(0, cDescription.size() - 5));
        const dxh::MtpDeviceFinder_t finder(true);
        EXPECT_FALSE(fs::exists(card.VolumePrefix()));
        dxh::Devices_t anew;
        finder.AppendDevices(anew, tui::DummyMessageBox());
        // The finder adds one device, whereas the manager's list just below has two, the second of
        // them the invalid one.
        EXPECT_EQ(1u, anew.size());
        EXPECT_EQ(L"006-B0412-00",
                  Search().at(cInner)->GetIntf<dxh::InvalidBrelkoMtpDevice_t>().PartNumber());
    });
}

// An Id.txt that can't be read must not be taken for one that isn't there, or a search would give
// the card a new id and its old objects would no longer fit. The troubles hit the listing, the
// details of a file, and the details after a first success.
TEST_F(Mtp, ACardThatDoesNotAnswerKeepsItsId) {
    for (const char* trouble : {"always GetObjectHandles refuse 0x2002",
                                "always GetObjectInfo stall", "always GetObjectInfo refuse 0x2002",
                                "on GetObjectInfo none\nalways GetObjectInfo refuse 0x2002"}) {
        EmulatedMtpDevice_t device(std::string("storage 1 4 card Card\n") + trouble);
        device.Put("card/Id.txt", "old");
        EXPECT_THAT(device.Probe("mtp list\n"), HasSubstr("media"));
        // The list must still show the card, but no request that writes or deletes may have gone
        // out.
        EXPECT_THAT(device.Transcript(), Not(ContainsRegex("Send|Delete")));
    }
}

// Object handles are valid for one MTP session. After the device has been plugged in again, an
// object must refuse to work until a search has looked at the storage, since an old handle could
// now belong to another file.
TEST_F(Mtp, OldHandlesAreNeverUsedInANewSession) {
    EmulatedMtpDevice_t device(cStorages);
    device.Run([&] {
        for (const char* name : {"inner/a", "inner/b", "inner/c", "inner/Id.txt"}) {
            device.Put(name, "x");
        }
        const auto inner = Search().at(cInner);
        // Takes the card away and leaves the device connected. The search then finds one storage,
        // and the device need not be reset for it.
        device.Tell("pull 0x20001");
        EXPECT_EQ(1u, Search().size());
        EXPECT_THAT(device.Transcript(), Not(HasSubstr("reset")));

        device.Tell("unplug\nplug");
        EXPECT_THROW(inner->GetFileXferIntf().RemoveFile(L"b"), dxh::CommunicationsError_t);
        // With the card gone, the inner storage has index 0. Its id is the same, so the search
        // keeps the very same object, which then works in the new session.
        EXPECT_EQ(inner.Get(), Search().at(0).Get());
        inner->GetFileXferIntf().RemoveFile(L"b");
        // Just b is gone. A handle from before could have hit a or c instead.
        EXPECT_EQ("x(missing)x", device.Content("inner/a") + device.Content("inner/b") +
                                     device.Content("inner/c"));

        device.Tell("unplug");
        EXPECT_TRUE(Search().empty());
        EXPECT_THROW(inner->GetFileXferIntf().FileExists(L"a"), dxh::CommunicationsError_t);
        device.Tell("plug");
        EXPECT_EQ(1u, Search().size());
    });
}

// Goes from small changes to large ones: new files and a new session keep the device objects, a
// new label or description replaces them while the old ones go on working, and another unit makes
// the old inner object refuse.
TEST_F(Mtp, ASearchTellsWhatIsThereNow) {
    EmulatedMtpDevice_t device(cStorages);
    device.Run([&] {
        device.Put(cDescriptionPath, cDescription);
        const dxh::Devices_t first = Search();
        const dxh::DeviceXferIntf_t& inner = first.at(cInner)->GetFileXferIntf();
        const dxh::DeviceXferIntf_t& card = first.at(cCard)->GetFileXferIntf();
        // Asked before the files are put there, so that the objects have already seen the folders
        // without them.
        EXPECT_FALSE(inner.FileExists(L"Brelko/new.gpx") || card.FileExists(L"new.gpx"));
        device.Put("inner/BRELKO/new.gpx", "x");
        device.Put("card/new.gpx", "x");
        // Makes a search of its own in each call, then compares addresses, as an equal but newly
        // made device doesn't count as kept.
        const auto isKept = [&](std::size_t index) {
            return Search().at(index).Get() == first.at(index).Get();
        };
        // Must come before the next line: it is these searches that let the objects see the new
        // files.
        EXPECT_TRUE(isKept(cInner) && isKept(cCard));
        EXPECT_TRUE(inner.FileExists(L"Brelko/new.gpx") && card.FileExists(L"new.gpx"));
        device.Tell("unplug\nplug");
        EXPECT_TRUE(isKept(cInner) && isKept(cCard));

        // The same card and the same unit, with other names and places. Both objects work.
        device.Tell("storage 0x20001 4 card Holidays");
        device.Put(cDescriptionPath, Replaced(cDescription, "Montée 20", "Montée 21"));
        // The label is part of the state that is compared, and a changed description is another
        // identity, so both storages get new objects.
        EXPECT_FALSE(isKept(cInner) || isKept(cCard));
        EXPECT_EQ(L"Summit 7 Holidays", Search().at(cCard)->DisplayName());
        EXPECT_EQ(L"Montée 21", Search().at(cInner)->DisplayName());
        inner.RemoveFile(L"Brelko/new.gpx");
        card.RemoveFile(L"new.gpx");
        // The file was removed through the old object, and the new object of the same card must
        // not find it either.
        EXPECT_FALSE(Search().at(cCard)->GetFileXferIntf().FileExists(L"new.gpx"));

        device.Tell("unplug");
        // Changed while unplugged, as if another unit of the same model had been connected in the
        // same place. The card keeps its Id.txt, so its old object still works at the end.
        device.Put(cDescriptionPath, Replaced(cDescription, "3900000000", "3900000001"));
        device.Tell("plug");
        EXPECT_EQ(3900000001u, Search().at(cInner)->ReceiveUnitId());
        EXPECT_THROW(inner.FileExists(L"Id.txt"), dxh::CommunicationsError_t);
        EXPECT_THROW(first.at(cInner)->Rename(L"Mine"), dxh::CommunicationsError_t);
        EXPECT_TRUE(card.FileExists(L"Id.txt"));
    });
}

// A unit that hides its description looks like a plain medium, and gets an Id.txt like one. Once
// the description shows, the object for the plain medium must refuse, or it would change files of
// a unit it doesn't know; the same holds the other way round when the unit locks again.
TEST_F(Mtp, AnUnlockedDeviceIsNoPlainMedium) {
    EmulatedMtpDevice_t device(cStorages);
    device.Run([&] {
        const auto locked = Search().at(cInner);
        EXPECT_NE(nullptr, dynamic_cast<const dxh::MtpRemovableMedia_t*>(locked.Get()));
        device.Put(cDescriptionPath, cDescription);
        const auto unlocked = Search().at(cInner);
        EXPECT_EQ(3900000000u, unlocked->ReceiveUnitId());
        EXPECT_THROW(locked->GetFileXferIntf().RemoveFile(L"Id.txt"), dxh::CommunicationsError_t);

        fs::remove_all(device.Path("inner/BRELKO"));  // it locks again
        EXPECT_NE(unlocked.Get(), Search().at(cInner).Get());
        EXPECT_THROW(unlocked->GetFileXferIntf().FileExists(L"Id.txt"), dxh::CommunicationsError_t);
        device.Put(cDescriptionPath, cDescription);
        Search();
        // The object found while unlocked works again after a search has seen the same unit. The
        // Id.txt is the one that the first search wrote, as the test puts none there.
        EXPECT_TRUE(unlocked->GetFileXferIntf().FileExists(L"Id.txt"));
    });
}

// Swaps two cards that agree in storage number and label and differ in their Id.txt and contents.
// An object made for one of them must refuse while the other is in, even when no search has run
// since the swap, and must work again when its card is back.
TEST_F(Mtp, FilesOfACardAreOnlyThoseOfThatCard) {
    const std::string swap = "storage 1 4 other Card\nrecount";
    const std::string swapBack = "storage 1 4 card Card\nrecount";
    EmulatedMtpDevice_t device("storage 1 4 card Card");
    device.Run([&] {
        // Each file holds its own path, so its content tells which card and which name it came
        // from.
        for (const char* file : {"card/Id.txt", "card/a.gpx", "other/Id.txt", "other/a.gpx"}) {
            device.Put(file, file);
        }
        device.Put("new", "new");
        const auto card = Search().at(0);
        const dxh::DeviceXferIntf_t& files = card->GetFileXferIntf();
        const auto send = [&](const dxh::DeviceXferIntf_t& target) {
            fil::File_t source(Wide(device.Path("new")));
            target.SendFile(source, L"a.gpx", mProgress, mCancel);
        };
        EXPECT_TRUE(files.FileExists(L"a.gpx"));
        device.Tell(swap);
        EXPECT_THROW(send(files), dxh::CommunicationsError_t);
        EXPECT_THROW(files.RemoveFile(L"a.gpx"), dxh::CommunicationsError_t);
        EXPECT_THROW(files.RenameFile(L"a.gpx", L"b.gpx"), dxh::CommunicationsError_t);
        EXPECT_THROW(files.RequireDevice(), dxh::CommunicationsError_t);
        // None of the refused calls may have touched the file of the same name on the other card.
        EXPECT_EQ("other/a.gpx", device.Content("other/a.gpx"));
        device.Tell("always GetObjectInfo refuse 0x2002");  // a search can't see whose card it is
        Search();
        device.Tell("calm");
        // A search that could not read the id must not have tied the old object to whatever card
        // is there now.
        EXPECT_THROW(files.FileExists(L"a.gpx"), dxh::CommunicationsError_t);

        const auto other = Search().at(0);
        // This search could read the id, and the old object still refuses, while the new one can
        // send.
        EXPECT_THROW(files.FileExists(L"a.gpx"), dxh::CommunicationsError_t);
        send(other->GetFileXferIntf());
        EXPECT_EQ("card/a.gpx new",
                  device.Content("card/a.gpx") + " " + device.Content("other/a.gpx"));

        device.Tell(swapBack);
        // Works without another search. The size is that of the text card/a.gpx, 10 bytes; the
        // other card's file would have 3 by now.
        EXPECT_EQ(10u, files.FileSize(L"a.gpx"));
        EXPECT_THROW(send(other->GetFileXferIntf()), dxh::CommunicationsError_t);
        Search().at(0)->GetFileXferIntf().RemoveFile(L"a.gpx");
        // What one object of the card has removed is also gone for the other.
        EXPECT_FALSE(files.FileExists(L"a.gpx"));
    });
}

// The card takes no new files, so a search can't give it an id. It is then known by its properties
// and the session: a second search keeps the object, while another capacity or a new session makes
// it unfit.
TEST_F(Mtp, ACardWithoutAnIdIsKnownForOneSession) {
    EmulatedMtpDevice_t device("storage 1 4 card Card\nalways SendObjectInfo refuse 0x200E");
    device.Run([&] {
        device.Put("card/a.gpx", "x");
        const auto first = Search().at(0);
        EXPECT_EQ(first.Get(), Search().at(0).Get());
        first->GetFileXferIntf().RequireDevice();
        device.Tell("capacity 1 5000");
        // No search has run since the capacity changed, so the object itself must notice the
        // change before it deletes anything.
        EXPECT_THROW(first->GetFileXferIntf().RemoveFile(L"a.gpx"), dxh::CommunicationsError_t);
        const auto second = Search().at(0);
        device.Tell("unplug\nplug");
        const auto third = Search().at(0);
        EXPECT_THROW(second->GetFileXferIntf().FileExists(L"a.gpx"), dxh::CommunicationsError_t);
        EXPECT_TRUE(third->GetFileXferIntf().FileExists(L"a.gpx"));
    });
}

// Renumbers the files before each kind of access, on the inner storage and on the card. If an
// object trusted a number it had seen earlier, it would read, replace, rename or delete a
// neighbour.
TEST_F(Mtp, AFileIsNeverTakenForAnotherThatHasItsNumber) {
    EmulatedMtpDevice_t device(cStorages);
    device.Run([&] {
        for (const char* root : {"inner/", "card/"}) {
            for (const char* file : {"Id.txt", "b/notes.txt", "c/notes.txt", "c/other.txt"}) {
                // The content is the file's path within its storage, which shows later whether the
                // right file was hit.
                device.Put(root + std::string(file), file);
            }
        }
        device.Put("new", "new");
        const dxh::Devices_t devices = Search();
        for (const auto& [index, root] : {std::pair(cInner, "inner/"), {cCard, "card/"}}) {
            SCOPED_TRACE(root);
            const dxh::DeviceXferIntf_t& files = devices.at(index)->GetFileXferIntf();
            const auto content = [&](const std::string& path) {
                return device.Content(root + path);
            };
            // The four files put above: one in the root, one in b and two in c. This listing also
            // makes the object see their numbers before they shift.
            EXPECT_EQ(4u, Found(files, L"*.txt").size());
            // Each new folder gives all others the numbers of their neighbours.
            auto shift = [&, count = 0]() mutable {
                // The new folders are a0, a1 and so on, with names before b and c. The counter
                // lives in the lambda, which is made anew for each storage, so it starts at 0 both
                // times.
                device.Put(root + ("a" + std::to_string(count++)) + "/notes.txt", "added");
                device.Tell("recount");
            };
            shift();
            files.ReceiveFile(L"c/notes.txt", Wide(device.Path("back")), mProgress, mCancel);
            EXPECT_EQ("c/notes.txt", device.Content("back"));
            shift();
            // The text b/notes.txt has 11 bytes, as c/notes.txt has too; what sets it apart here
            // from c/other.txt and the added files is checked by the reads and removals around it.
            EXPECT_EQ(11u, files.OpenReadOnlyFile(L"b/notes.txt")->Size());
            shift();
            fil::File_t source(Wide(device.Path("new")));
            files.SendFile(source, L"b/new.txt", mProgress, mCancel);
            EXPECT_EQ("new", content("b/new.txt"));
            shift();
            files.RenameFile(L"c/other.txt", L"c/OTHER.txt");
            shift();
            files.RemoveFile(L"c/notes.txt");
            shift();
            files.RemoveFolderAndContents(L"b");
            EXPECT_EQ("c/other.txt", content("c/OTHER.txt"));
            // Of the two files in c, the renamed one is left.
            EXPECT_EQ(
                1, std::distance(fs::directory_iterator(device.Path(root + std::string("c"))), {}));
            EXPECT_FALSE(fs::exists(device.Path(root + std::string("b"))));
            // There were six shifts, so a0 to a5 must hold their files untouched, although they
            // had numbers that once belonged to b and c.
            for (int i = 0; i < 6; ++i) {
                EXPECT_EQ("added", content("a" + std::to_string(i) + "/notes.txt"));
            }
        }
    });
}

// Renames the unit eight times in one thread while searches run in another. A rename replaces the
// description file, so a search that came in between could find it gone or half written and would
// not see the unit's id.
TEST_F(Mtp, ASearchWaitsForTransfers) {
    EmulatedMtpDevice_t device(cStorages);
    device.Run([&] {
        device.Put(cDescriptionPath, cDescription);
        const auto unit = Search().at(cInner);
        const auto renaming = std::async(std::launch::async, [&] {
            for (int i = 0; i < 8; ++i) {
                unit->Rename(std::to_wstring(i));
            }
        });
        while (renaming.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
            EXPECT_EQ(3900000000u, Search().at(cInner)->ReceiveUnitId());
        }
        // The loop has ended, so the last name, from i = 7, must be on the device.
        EXPECT_EQ(L"7", Search().at(cInner)->DisplayName());
    });
}

// Gives the device names that would climb out of a folder if they were used in a path as they are,
// and a file name too long for the host. Mirrors must still be separate real folders, and files
// must still be copied.
TEST_F(Mtp, NoNameLeadsOutOfTheMirror) {
    std::string longName;
    // 200 times é makes 200 characters but 400 bytes in UTF-8, more than the 255 bytes that common
    // Linux file systems allow for a name.
    for (int i = 0; i < 200; ++i) {
        longName += "é";
    }
    EmulatedMtpDevice_t device(
        "product ..\nserial ../..\nstorage 1 4 a ../../..\nstorage 2 4 b ''\n"
        "storage 3 4 c Card\nstorage 4 4 d Card\nphantom 3 " +
        longName);
    device.Run([&] {
        device.Put("c/Folder/File", "content");
        const dxh::Devices_t devices = Search();
        ASSERT_EQ(4u, devices.size());
        // The storage has an empty label, so a number stands after the product name, which is
        // "..".
        EXPECT_EQ(L".. 2", devices[1]->DisplayName());
        std::set<std::wstring> roots;
        for (const auto& each : devices) {
            const std::wstring root = each->GetFileXferIntf().HostPath(L"");
            // The canonical path has no links and no dot parts, so equality shows that the root
            // had none. The set then shows that four storages have four roots, though two share
            // the label Card.
            EXPECT_EQ(fs::canonical(root).wstring() + L"/", root);
            roots.insert(root);
        }
        EXPECT_EQ(4u, roots.size());

        const dxh::DeviceXferIntf_t& files = devices[2]->GetFileXferIntf();
        // The path would lead above the storage's root, and with it the contents of everything
        // there would be removed.
        EXPECT_THROW(files.RemoveFolderAndContents(L"Folder/../.."), dxh::CommunicationsError_t);
        // HostPath takes the spelling that the device uses, so requests in another case lead to
        // the same copy.
        EXPECT_EQ(files.AbsolutePath(L"Folder/File"), files.HostPath(L"FOLDER/file"));
        for (const std::wstring& path : {std::wstring(L"folder/FILE"), Wide(longName)}) {
            files.ReceiveFileIfNeeded(path, mProgress, mCancel);
            EXPECT_EQ(files.FileSize(path),
                      fs::file_size(plat::ReadableUtf8(files.HostPath(path))));
        }
    });
}

// Goes through the file functions that callers know from volumes: search patterns, sizes, free
// space, dates, renaming and a cancelled transfer. The last step sets mCancel, so further
// transfers belong before it.
TEST_F(Mtp, FilesBehaveAsOnAVolume) {
    EmulatedMtpDevice_t device(cStorages);
    device.Run([&] {
        const std::string content = VariedBytes(70000);
        device.Put("card/a/one.gpx", content);
        device.Put("card/a/b/two.GPX", "22");
        device.Put("card/a/.Trashes/three.gpx", "333");
        const dxh::DeviceXferIntf_t& files = Search().at(cCard)->GetFileXferIntf();
        // The file in .Trashes is not found, and the case of the pattern doesn't matter.
        EXPECT_THAT(Found(files, L"/A/*.gpx"), UnorderedElementsAre(L"a/one.gpx", L"a/b/two.GPX"));
        EXPECT_THAT(Found(files, L"a/o*"), ElementsAre());
        std::vector<std::wstring> found;
        files.FindFiles(files.AbsolutePath(L"a/*.*"), found);
        // FindFiles stays within the one folder, so b/two.GPX is not in the list. The pattern was
        // absolute, the results are relative to the storage.
        EXPECT_THAT(found, ElementsAre(L"a/one.gpx"));
        EXPECT_TRUE(files.DirectoryExists(L"a") && !files.FileExists(L"a"));
        // 70000 + 2 + 3 bytes: the size includes the file in .Trashes, which the searches pass
        // over.
        EXPECT_EQ(70005u, files.DirectorySize(L"a"));
        // For a given path, the 2 bytes of the file that would be replaced count as free.
        EXPECT_EQ(files.FreeSpace() + 2, files.FreeSpace(L"a/b/two.gpx"));

        // The rest of a file that lies on the device itself.
        const auto source = dxh::OpenMtpFile(files.AbsolutePath(L"a/one.gpx"), 2);
        source->AbsoluteSeek(10);
        // Source and target are the same file, and sending begins at the current position. So the
        // 69990 bytes after the first 10 must be read before the old file goes away.
        files.SendFile(*source, L"a/one.gpx", mProgress, mCancel);
        EXPECT_TRUE(device.Content("card/a/one.gpx") == content.substr(10));
        EXPECT_EQ(2u, dxh::OpenMtpMedia(files.AbsolutePath(L"a/b/two.gpx"))->Size());
        // The path lies below no storage's root, since it lacks the part that AbsolutePath puts
        // before it.
        EXPECT_THROW(dxh::OpenMtpMedia(L"/a/b/two.gpx"), fil::MediaUnavailable_t);

        EXPECT_TRUE(files.ModificationDate(L"a/b/two.gpx", glo::Time_t(1706745599)));
        files.RenameFile(L"a/b/two.gpx", L"a/b/TWO.gpx");
        // The date set before the rename, 2024-01-31T23:59:59Z in seconds since 1970, must survive
        // a change of spelling.
        EXPECT_EQ(1706745599, files.ModificationDate(L"a/b/two.gpx").Seconds());
        EXPECT_THAT(Found(files, L"a/b/*"), ElementsAre(L"a/b/TWO.gpx"));

        mCancel.Set();
        fil::File_t unsent(Wide(device.Path("card/Id.txt")));
        // A cancelled send returns without an error and leaves the old file as it was.
        files.SendFile(unsent, L"a/b/two.gpx", mProgress, mCancel);
        EXPECT_EQ("22", device.Content("card/a/b/TWO.gpx"));
    });
}

// Lets the trouble begin one GetObjectInfo later in each round. The card has five objects, three
// files and two folders, so five rounds bring the failure to different ones. A search must find
// both files or throw; a short list without an error would look like files that are gone.
TEST_F(Mtp, ASearchFindsEveryFileOrFails) {
    EmulatedMtpDevice_t device("storage 1 4 card Card");
    device.Run([&] {
        for (const char* name : {"card/Id.txt", "card/a/b/one.gpx", "card/a/b/two.gpx"}) {
            device.Put(name, "x");
        }
        // Stands for a search that threw, and can't be mistaken for a number of files found.
        constexpr std::size_t cFailed = 99;
        const auto search = [&](const std::string& trouble) {
            // The order matters. Trouble ends before the new start, erasing makes the object
            // forget what it has seen, and the new trouble is set after Search, so that it meets
            // the listing of files and not the search for devices.
            device.Tell("calm");
            dxh::MtpDeviceManager().EraseDevices();
            const auto card = Search().at(0);
            device.Tell(trouble);
            try {
                return Found(card->GetFileXferIntf(), L"*.gpx").size();
            } catch (const dxh::CommunicationsError_t&) {
                return cFailed;
            }
        };
        std::set<std::size_t> whenBarred;
        std::string before;  // the trouble
        for (int i = 0; i < 5; ++i) {
            SCOPED_TRACE(i);
            // A single general error must be overcome by another try.
            EXPECT_EQ(2u, search(before + "on GetObjectInfo refuse 0x2002"));
            // With a lasting error, the first round can't succeed. Later rounds may have got what
            // they need before it sets in, but a count of 1 is wrong in each of them.
            EXPECT_THAT(search(before + "always GetObjectInfo refuse 0x2002"),
                        testing::AnyOf(i == 0 ? cFailed : 2u, cFailed));
            // Access denied is an answer about one object, which is then left out. Over the rounds
            // it meets different objects, and at least one round must lose exactly one file.
            whenBarred.insert(search(before + "on GetObjectInfo refuse 0x200F"));
            before += "on GetObjectInfo none\n";
        }
        EXPECT_TRUE(whenBarred.contains(1));  // a file that the user may not see
    });
}

// Replacing a file takes these steps: send under the unfinished name, rename to the complete name,
// delete the old file, rename to the final name. Each row interrupts one of them and states what
// must then be on the card, so that at every point the old or the new file is there in full.
TEST_F(Mtp, TheOldFileStaysUntilTheNewOneIsWhole) {
    const std::string missing = "(missing)";
    const struct {
        const char* trouble;
        // For example, an unplug at the first rename leaves old and a whole unfinished file; at
        // the second rename, the old file is already gone and the complete one holds new.
        std::string file;
        std::string unfinished;
        std::string complete;
    } cases[] = {
        {"", "new", missing, missing},
        {"on SendObjectInfo refuse 0x200B", "new", missing, missing},  // takes no such kind of file
        {"always SetObjectPropValue refuse 0xA80A", "new", missing, missing},
        {"always SetObjectPropValue stall", "new", missing, missing},
        {"on DeleteObject stall", "new", missing, missing},
        {"on DeleteObject refuse 0x200F", "old", missing, missing},
        {"takes .gpx", "old", missing, missing},
        {"takes none", "old", missing, missing},
        {"on SendObject refuse 0x2002", "old", missing, missing},
        {"on SendObject unplug", "old", "", missing},
        {"on SetObjectPropValue unplug", "old", "new", missing},
        {"on DeleteObject unplug", "old", missing, "new"},
        {"on SetObjectPropValue refuse 0x2019\non DeleteObject unplug", "old", missing, "new"},
        {"on SetObjectPropValue none\non SetObjectPropValue unplug", missing, missing, "new"},
        {"renumber", "new", missing, missing},  // from now on
    };
    EmulatedMtpDevice_t device("storage 1 4 card Card");
    device.Run([&] {
        device.Put("card/Id.txt", "x");
        device.Put("new", "new");
        // Resembles the marked names, but belongs to the user, and must survive each round.
        device.Put("card/a (unfinished).gpx", "the user's own");
        for (const auto& c : cases) {
            SCOPED_TRACE(c.trouble);
            device.Put("card/a.gpx", "old");
            const auto card = Search().at(0);
            const dxh::DeviceXferIntf_t& files = card->GetFileXferIntf();
            // The name differs in case from the a.gpx on the card, so the file is replaced and
            // also gets the new spelling.
            const auto send = [&] { SendNew(device, files, L"A.gpx"); };
            device.Tell(c.trouble);
            if (c.file == "new") {
                send();
            } else {
                EXPECT_THROW(send(), dxh::CommunicationsError_t);
            }
            // After a failure that keeps the old file, its old spelling is expected. Otherwise the
            // new spelling is looked up, also where no file of that name may be there yet.
            EXPECT_EQ(c.file, device.Content(c.file == "old" ? "card/a.gpx" : "card/A.gpx"));
            EXPECT_EQ(c.unfinished, device.Content("card/A.gpx.unfinished-6c1f40"));
            EXPECT_EQ(c.complete, device.Content("card/a.gpx.complete-6c1f40.gpx"));

            device.Tell("calm\nplug");
            Search();
            // Both old and new have 3 bytes, so this holds in each row: after a search, one whole
            // file answers to the name, even if the card has it under the complete mark.
            EXPECT_EQ(3u, files.FileSize(L"A.gpx"));
            // The file, Id.txt and the user's own; marked leftovers don't show up as further
            // files.
            EXPECT_EQ(3u, Found(files, L"*").size());
            send();
            EXPECT_EQ("new", device.Content("card/A.gpx"));
            EXPECT_THAT(Found(files, L"*"),
                        UnorderedElementsAre(L"A.gpx", L"Id.txt", L"a (unfinished).gpx"));
            // Looks at the folder itself, where leftovers would be seen. The second send must have
            // cleared them away.
            EXPECT_EQ(3, std::distance(fs::directory_iterator(device.Path("card")), {}));
            files.RemoveFile(L"A.gpx");
            dxh::MtpDeviceManager().EraseDevices();
        }
    });
}

// Sends a file that is new to the card and then one that replaces another. If the device takes no
// new files, the old one must not be deleted first, as its replacement could not arrive.
TEST_F(Mtp, AFileIsOnlyReplacedWhereTheDeviceTakesNewOnes) {
    const struct {
        const char* endings;
        std::string fresh;
        std::string replaced;
    } cases[] = {{"takes .gpx", "new", "new"}, {"takes none", "(missing)", "old"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.endings);
        EmulatedMtpDevice_t device("storage 1 4 card Card\n" + std::string(c.endings));
        device.Put("card/Id.txt", "x");
        device.Put("card/a.gpx", "old");
        device.Put("new", "new");
        const std::string send = "mtp send 1 " + device.Path("new");
        device.Probe(send + " b.gpx\n" + send + " a.gpx\n");
        EXPECT_EQ(c.fresh, device.Content("card/b.gpx"));
        EXPECT_EQ(c.replaced, device.Content("card/a.gpx"));
        // Leaves no files on the card for the next case, which expects b.gpx to be absent.
        fs::remove_all(device.Path("card"));
    }
}

// The object has seen that there is no a.gpx, and then the device makes one. Sending must not
// overwrite it on the strength of what was seen before: it fails once, after which the file is
// known and the caller may replace it knowingly.
TEST_F(Mtp, AFileThatTheDeviceHasMadeMeanwhileIsNotReplacedUnseen) {
    EmulatedMtpDevice_t device("storage 1 4 card Card");
    device.Run([&] {
        device.Put("card/Id.txt", "x");
        device.Put("new", "new");
        const auto card = Search().at(0);
        const dxh::DeviceXferIntf_t& files = card->GetFileXferIntf();
        const auto send = [&] { SendNew(device, files, L"a.gpx"); };
        EXPECT_FALSE(files.FileExists(L"a.gpx"));
        device.Put("card/a.gpx", "recorded");
        EXPECT_THROW(send(), dxh::CommunicationsError_t);
        EXPECT_EQ("recorded", device.Content("card/a.gpx"));
        EXPECT_TRUE(files.FileExists(L"a.gpx"));
        send();
        EXPECT_EQ("new", device.Content("card/a.gpx"));
    });
}

// Interrupts a file that had no older one. The part that arrived must not be listed, and the next
// send into the same folder clears it away.
TEST_F(Mtp, HalfOfANewFileIsNoFile) {
    EmulatedMtpDevice_t device("storage 1 4 card Card");
    device.Run([&] {
        device.Put("card/Id.txt", "x");
        device.Put("new", "new");
        const auto card = Search().at(0);
        const dxh::DeviceXferIntf_t& files = card->GetFileXferIntf();
        const auto send = [&](const std::wstring& path) { SendNew(device, files, path); };
        device.Tell("on SendObject unplug");
        EXPECT_THROW(send(L"b/a.gpx"), dxh::CommunicationsError_t);
        device.Tell("plug");
        Search();
        EXPECT_THAT(Found(files, L"*"), ElementsAre(L"Id.txt"));
        send(L"b/other.gpx");
        EXPECT_EQ(1, std::distance(fs::directory_iterator(device.Path("card/b")), {}));

        // The mark .unfinished-6c1f40 has 18 characters, so the marked name would have 263,
        // whereas an MTP string counts its characters in a single byte. The first round sends the
        // file as new, the second replaces it.
        const std::wstring longName(245, L'n');  // has no room for a mark
        for (int i = 0; i < 2; ++i) {
            send(longName);
            EXPECT_EQ(3u, files.FileSize(longName));
        }
    });
}

// Starts from what an interruption leaves: a complete file without its old one counts as the file
// itself, and one whose old file is still there stays hidden behind it. This must hold on a device
// that can't rename, on a calm one, and on one that changes numbers.
TEST_F(Mtp, ACompleteFileIsTheFileWhenItsOldOneIsGone) {
    const std::string mark = ".complete-6c1f40";
    EmulatedMtpDevice_t device(cStorages);
    device.Run([&] {
        device.Put("card/Id.txt", "x");
        for (const char* manner : {"always SetObjectPropValue refuse 0x200E", "calm", "renumber"}) {
            SCOPED_TRACE(manner);
            device.Tell(manner);
            const bool isProtected = std::string(manner).starts_with("always");
            // Takes away the description of the round before, so that just the marked one is
            // there.
            fs::remove_all(device.Path("inner"));
            device.Put(cDescriptionPath + mark + ".xml", cDescription);
            device.Put("card/a/one.gpx" + mark + ".gpx", "1");
            device.Put("card/a/two.gpx" + mark + ".gpx", "new");
            device.Put("card/a/two.gpx", "2");
            // Differs from one.gpx in case alone, and must be taken neither for that file nor for
            // the old one of its complete copy.
            device.Put("card/a/ONE.gpx", "another");
            const dxh::Devices_t devices = Search();
            EXPECT_EQ(3900000000u, devices.at(cInner)->ReceiveUnitId());
            const dxh::DeviceXferIntf_t& files = devices.at(cCard)->GetFileXferIntf();
            EXPECT_THAT(Found(files, L"*.gpx"),
                        UnorderedElementsAre(L"a/one.gpx", L"a/two.gpx", L"a/ONE.gpx"));
            files.ReceiveFile(L"a/one.gpx", Wide(device.Path("back")), mProgress, mCancel);
            EXPECT_EQ("1", device.Content("back"));
            // Where renaming is refused, the file keeps its marked name and is read from there;
            // otherwise it has been given its proper name.
            EXPECT_EQ(isProtected ? "(missing)" : "1", device.Content("card/a/one.gpx"));

            files.RemoveFile(L"a/two.gpx");
            files.RemoveFile(L"a/one.gpx");
            // Removing a file must also remove its complete copy, or two.gpx would come back with
            // the content new.
            EXPECT_EQ(1, std::distance(fs::directory_iterator(device.Path("card/a")), {}));
            EXPECT_EQ("another", device.Content("card/a/ONE.gpx"));
            dxh::MtpDeviceManager().EraseDevices();
        }
    });
}

// Lets the device state a size that differs from the 5 bytes it really sends. Fewer than stated
// means that something was lost, so the copy fails; more is accepted. 4294967290 is an ordinary
// size, though close to 0xFFFFFFFF.
TEST_F(Mtp, ACopyIsAsLongAsTheDeviceSaysAtLeast) {
    const struct {
        const char* statedSize;
        bool isCopied;
    } cases[] = {
        {"4", true}, {"6", false},         {"4294967290", false},
        {"0", true}, {"0xFFFFFFFF", true},  // these say nothing
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.statedSize);
        EmulatedMtpDevice_t device(std::string("storage 1 4 card Card\nsize ") + c.statedSize);
        device.Put("card/Id.txt", "12345");
        device.Put("card/a.gpx", "12345");
        device.Put("back", "old");
        const std::string answers = device.Probe("mtp receive 1 a.gpx " + device.Path("back") +
                                                 "\nmtp rename 1 a.gpx b.gpx\n");
        EXPECT_THAT(answers,
                    ContainsRegex(c.isCopied ? "^(ok\n\n){2}$" : "^(error[^\n]*\n\n){2}$"));
        // On failure the local file keeps its old content, so the copy may not be written over it
        // before its length is known.
        EXPECT_EQ(c.isCopied ? "12345" : "old", device.Content("back"));
        EXPECT_EQ("12345", device.Content(c.isCopied ? "card/b.gpx" : "card/a.gpx"));
        EXPECT_EQ("12345", device.Content("card/Id.txt"));
    }
}

// A card gets a new id when its Id.txt is truly empty. The stated size is no proof, as some rows
// state 0 for a file with content, so the file must have been read; if reading fails, it stays,
// even when it is in fact empty.
TEST_F(Mtp, OnlyAnEmptyIdFileGetsANewId) {
    const struct {
        const char* trouble;
        std::string content;
        bool isReplaced;
    } cases[] = {
        {"", "", true},
        {"size 0", "", true},
        {"size 0xFFFFFFFF", "", true},
        {"size 0", "old", false},
        {"size 0", std::string(5000, 'x'), false},  // something else of that name
        {"size 0\nalways GetObject refuse 0x2002", "old", false},
        {"always GetObject refuse 0x2002", "", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.trouble + std::string(" ") + std::to_string(c.content.size()));
        EmulatedMtpDevice_t device(std::string("storage 1 4 card Card\n") + c.trouble);
        device.Put("card/Id.txt", c.content);
        EXPECT_THAT(device.Probe("mtp list\n"), HasSubstr("media"));
        // An id was written if the content is no longer what the test put there.
        EXPECT_EQ(c.isReplaced, device.Content("card/Id.txt") != c.content);
    }
}

// Two programs keep their copies below the same folder. The search of the other program must clear
// what programs that no longer run have left, without deleting the copies that this one still
// uses.
TEST_F(Mtp, AnotherProgramsSearchLeavesOurCopies) {
    EmulatedMtpDevice_t device("storage 1 4 card Card");
    device.Run([&] {
        const fs::path mirrors = plat::ReadableUtf8(win::AppTempPath() + L"Mirrors");
        for (const char* killed : {"2/device", "3/device"}) {
            fs::create_directories(mirrors / killed);
        }
        device.Put("card/Id.txt", "x");
        device.Put("card/a.gpx", "a");
        const auto card = Search().at(0);
        const dxh::DeviceXferIntf_t& files = card->GetFileXferIntf();
        files.ReceiveFileIfNeeded(L"a.gpx", mProgress, mCancel);
        const std::string copy = plat::ReadableUtf8(files.HostPath(L"a.gpx"));
        device.Tell("unplug\nplug");  // now the other one can have the device
        EXPECT_THAT(ProbeAnswers({"mtp list"}), HasSubstr("Summit 7 Card"));
        EXPECT_TRUE(fs::exists(copy));
        EXPECT_TRUE(fs::is_empty(mirrors / "2") && fs::is_empty(mirrors / "3"));
    });
}

// When both spellings are on the card, the exact one must win, also on a device that can't rename
// and on one that is nearly full. With a capacity of 7, the three files of 1 byte leave 4, just
// enough for the 3 of new.
TEST_F(Mtp, AFileIsNeverTakenForAnotherSpelledAlike) {
    for (const char* trouble : {"", "always SetObjectPropValue refuse 0xA80A", "capacity 1 7"}) {
        SCOPED_TRACE(trouble);
        EmulatedMtpDevice_t device("storage 1 4 card Card\n" + std::string(trouble));
        device.Put("card/Id.txt", "x");
        device.Put("card/A.gpx", "A");
        device.Put("card/a.gpx", "a");
        device.Put("new", "new");
        EXPECT_EQ("ok\n\nok\n\n",
                  device.Probe("mtp send 1 " + device.Path("new") + " a.gpx\nmtp receive 1 a.gpx " +
                               device.Path("back") + "\n"));
        EXPECT_EQ("new A", device.Content("back") + " " + device.Content("card/A.gpx"));
        // Renaming onto the other spelling replaces that file: afterwards new is found under
        // A.gpx, and the removal of a.gpx has not taken it along.
        EXPECT_EQ("ok\n\nok\n\n", device.Probe("mtp rename 1 a.gpx A.gpx\nmtp remove 1 a.gpx\n"));
        EXPECT_EQ("new(missing)", device.Content("card/A.gpx") + device.Content("card/a.gpx"));
    }
}

// The device stores a name otherwise than it was sent: é as an e with a combining accent, or in
// capitals. The second send must recognize the stored file and replace it, not add another or
// report a failure.
TEST_F(Mtp, ADeviceMaySpellNamesInItsOwnWay) {
    const struct {
        std::string name;
        std::string stored;
    } cases[] = {{"\u00e9.gpx", "e\u0301.gpx"}, {"a.gpx", "A.GPX"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.stored);
        EmulatedMtpDevice_t device("storage 1 4 card Card\nspell " + c.name + " " + c.stored);
        device.Put("card/Id.txt", "x");
        device.Put("new", "new");
        const std::string send = "mtp send 1 " + device.Path("new") + " " + c.name + "\n";
        EXPECT_EQ("ok\n\nok\n\nok\n\n", device.Probe(send + send + "mtp remove 1 Id.txt\n"));
        EXPECT_EQ("new", device.Content("card/" + c.stored));
        // Id.txt has been removed, so exactly one file may be left after two sends.
        EXPECT_EQ(1, std::distance(fs::directory_iterator(device.Path("card")), {}));
        fs::remove_all(device.Path("card"));
    }
}

// Has room for either of two files, and not for both.
class FullCard_t : public EmulatedMtpDevice_t {
public:
    // Id.txt and a.gpx take 601 of 1000 bytes, which leaves 399, too few for the 500 of new.
    // Without a.gpx there would be 999, so the old file must go before the new one can come.
    explicit FullCard_t(const std::string& trouble)
        : EmulatedMtpDevice_t("storage 1 4 card Card\ncapacity 1 1000\n" + trouble) {
        Put("card/Id.txt", "x");
        Put("card/a.gpx", old);
        Put("new", VariedBytes(500));
    }

    // Members are set after the base class is built and before the constructor's body runs. So old
    // is ready when the body puts it on the card, and send may already ask the base for a path.
    const std::string old = VariedBytes(600);
    const std::string send = "mtp send 1 " + Path("new") + " a.gpx\n";
};

// Without room for both files, the old one is deleted first and its copy on the host is the last
// one. When sending then fails, it must be put back whole: the receive that follows fetches it,
// and a second send succeeds because the trouble came just once.
TEST_F(Mtp, AFullStorageGetsItsOldFileBack) {
    const fs::path kept = RecoveredFolder();
    for (const char* trouble : {"on SendObjectInfo refuse 0x200C", "on SendObject refuse 0x2002",
                                "on SendObject stall", "on DeleteObject refuse 0x200F"}) {
        SCOPED_TRACE(trouble);
        FullCard_t device(trouble);
        const std::string receive = "mtp receive 1 a.gpx " + device.Path("kept") + "\n";
        EXPECT_THAT(device.Probe(device.send + receive + device.send),
                    ContainsRegex("^error[^\n]*\n\nok\n\nok\n\n$"));
        EXPECT_TRUE(device.Content("kept") == device.old);
        EXPECT_TRUE(device.Content("card/a.gpx") == VariedBytes(500));
        // The copy was put back, so none may be left in the folder for recovered files.
        EXPECT_TRUE(!fs::exists(kept) || fs::is_empty(kept));
    }
}

// Here the old file can't be put back, as the device is gone or refuses new files for good. Its
// copy must then be kept on the host, and the error must say where.
TEST_F(Mtp, TheOnlyCopyOfAFileIsKeptWhereTheErrorSays) {
    for (const char* trouble : {"on SendObject unplug", "on SendObjectInfo unplug",
                                "on DeleteObject unplug", "always SendObjectInfo refuse 0x200C"}) {
        SCOPED_TRACE(trouble);
        FullCard_t device(trouble);
        const std::string answer = device.Probe(device.send);
        EXPECT_THAT(answer, testing::StartsWith("error\tdxh::CommunicationsError_t"));
        // Takes the path from the first slash of the answer up to the end of the line. Without a
        // slash the test stops here, as substr would throw on such a position.
        const std::size_t place = answer.find('/');
        ASSERT_NE(answer.npos, place);
        const fs::path copy = answer.substr(place, answer.find('\n') - place);
        std::string content;
        plat::fs::ReadFile(copy, content);
        EXPECT_TRUE(content == device.old) << copy;
        EXPECT_EQ(RecoveredFolder(), copy.parent_path());
        // Leaves the folder empty again, as AFullStorageGetsItsOldFileBack expects it to be.
        fs::remove(copy);
    }
}

// Opens a file on each storage from a thread of its own while a search runs in this one. Each
// round goes both through the storage's object and through the manager by absolute path, so a
// wrong order of locks could make the threads wait for each other.
TEST_F(Mtp, TwoStoragesAndASearchRunSideBySide) {
    EmulatedMtpDevice_t device(cStorages);
    device.Run([&] {
        const dxh::Devices_t devices = Search();
        const auto open = [&](std::size_t index) {
            const dxh::DeviceXferIntf_t& files = devices.at(index)->GetFileXferIntf();
            for (int i = 0; i < 20; ++i) {
                EXPECT_EQ(files.OpenReadOnlyFile(L"Id.txt")->Size(),
                          dxh::OpenMtpFile(files.AbsolutePath(L"Id.txt"), 1)->Size());
            }
        };
        // The futures of std::async wait in their destructors, so both threads end before the
        // devices and the lambda they use go away.
        const auto first = std::async(std::launch::async, open, 0);
        const auto second = std::async(std::launch::async, open, 1);
        EXPECT_EQ(2u, Search().size());
    });
}

// A name is changed by writing a new description file. If that fails at any of the steps tried
// here, the rename must throw and the description on the device must stay exactly as it was.
TEST_F(Mtp, ANewNameReachesTheDeviceOrTheOldFileStays) {
    EmulatedMtpDevice_t device(cStorages);
    device.Run([&] {
        device.Put(cDescriptionPath, cDescription);
        const auto described = Search().at(cInner);
        for (const char* trouble : {"on SendObject refuse 0x2002", "on SendObjectInfo stall",
                                    "on DeleteObject refuse 0x200F"}) {
            device.Tell(trouble);
            EXPECT_THROW(described->Rename(L"Mine"), dxh::CommunicationsError_t) << trouble;
            EXPECT_EQ(cDescription, device.Content(cDescriptionPath)) << trouble;
        }
        // From what the device has now.
        device.Put(cDescriptionPath, Replaced(cDescription, "420", "430"));
        // The version on the device has changed since the object was made. It must survive the
        // rename, which shows that the file is read again and not written from what the object
        // remembers.
        described->Rename(L"Mine");
        EXPECT_THAT(device.Content(cDescriptionPath), HasSubstr("430"));
        // Makes the last search build a new object, whose name can come from nowhere but the
        // device.
        dxh::MtpDeviceManager().EraseDevices();
        EXPECT_EQ(L"Mine", Search().at(cInner)->DisplayName());
    });
}

}  // namespace
