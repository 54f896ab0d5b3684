// Maps to and from devices.
#include <optional>

#include "DSK/file_media.h"
#include "DXH/files/kvx_file.h"
#include "TDB/product_dir.h"
#include "UDB/database/database.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/temp_file.h"
#include "probe/commands.h"
#include "probe/devices/device_words.h"
#include "probe/devices/kept_messages.h"
#include "probe/maps/map_words.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using Device_t = glo::SmartPtr_t<dxh::Device_t>;

// Compared with the whole word, so "Yes" or "y" doesn't count.
constexpr char cYes[] = "yes";

// Shows each phase that begins. Asks to cancel once so many bytes of an image are sent.
class ShownPhases_t : public dxh::TransferProgress_t {
public:
    // Update is called at once so that a limit of 0 asks to cancel before anything is sent. Inside
    // the constructor the call reaches this class's own Update, which is why the members it uses
    // must be set first.
    ShownPhases_t(Answer_t& answer, thr::CancelRequested_t& cancel,
                  std::optional<std::uint32_t> limit)
        : mAnswer(answer), mCancel(cancel), mLimit(limit) {
        Update();
    }

    using dxh::TransferProgress_t::Phase;
    // The line is written before the base class takes the phase over. The using declaration above
    // keeps the base's other Phase overloads visible, which this override would hide.
    void Phase(const thr::TransferPhase_t& phase, std::uint32_t total) override {
        mAnswer.Line("phase", NumberWord(static_cast<int>(phase)));
        dxh::TransferProgress_t::Phase(phase, total);
    }
    // The limit is a threshold: with 1000, the first update that finds 1000 or more bytes
    // completed sets the request, so somewhat more may have been sent. Without a limit nothing is
    // ever cancelled from here.
    void Update() const override {
        if (mLimit && Completed() >= *mLimit) {
            mCancel.Set();
        }
    }

private:
    // The answer and the cancel request are only referred to, so both must outlive this object.
    Answer_t& mAnswer;
    thr::CancelRequested_t& mCancel;
    std::optional<std::uint32_t> mLimit;
};

// Calls the transfer with what it needs from its caller.
template <typename Transfer>
void Run(Answer_t& answer, bool saysYes, std::optional<std::uint32_t> limit, Transfer transfer) {
    // The order of these locals counts: progress refers to cancel, and the context refers to all
    // three. The transfer runs to its end inside Watch. "ok" is written only if it returns; an
    // exception leaves the phase lines without it.
    thr::CancelRequestedFunctor_t cancel;
    ShownPhases_t progress(answer, cancel, limit);
    KeptMessages_t box(saysYes);
    box.Watch([&] { transfer(dxh::TransferContext_t{cancel, progress, box}); });
    answer.Ok();
}

void Install(const Arguments_t& arguments, Answer_t& answer) {
    // Looked for only behind PLACE and NAME, so a name "yes" is not mistaken for the answer. For
    // PLACE NAME A B yes, the five arguments less three leave A and B as maps; without the "yes",
    // four less two leave the same.
    const bool saysYes = arguments.size() > 2 && arguments.back() == cYes;
    udb::Database_t maps;
    AddMaps(std::span(arguments).subspan(2, arguments.size() - (saysYes ? 3 : 2)), maps);
    // A set, so three maps of one product ask for its additional files once.
    std::set<unsigned int> products;
    for (const udb::Map_t& map : maps.Maps()) {
        products.insert(map.ProductId());
    }
    const Device_t device = TransferDeviceAt(arguments[0]);
    Run(answer, saysYes, {}, [&](const dxh::TransferContext_t& context) {
        // The image is made inside the transfer, so building it reports phases and can be
        // cancelled like the sending. SendMapImage needs the finished image, and the additional
        // files come last.
        win::SmartTempFile_t image(L"img", 0);
        device->BuildMapImage(maps, image, context);
        device->SendMapImage(image, maps, TextOf(arguments[1]), context);
        device->SendAdditionalFiles(products, context);
    });
}

// A finished image carries a list of its maps. It is copied out to a temporary file and read from
// there, which gives Load the database that SendMapImage wants beside the image.
void ReadMaps(const std::wstring& image, udb::Database_t& maps) {
    const win::SmartTempFile_t list(L"kvx", 0);
    dxh::ReceiveKvxFile(new mpl::FileMedia_t(image, true, {}, thr::CancelRequestedFunctor_t()),
                        list.Path());
    dxh::ReadKvxFile(list.Path(), maps);
}

void Load(const Arguments_t& arguments, Answer_t& answer) {
    tdb::ProductDir_t::AllowMapInstallation(true);
    // The fourth argument is one or the other: "yes", or else a number of bytes. A transfer with a
    // limit therefore gets the default answers.
    const bool saysYes = arguments.size() > 3 && arguments[3] == cYes;
    std::optional<std::uint32_t> limit;
    if (arguments.size() > 3 && !saysYes) {
        limit = NumberOf<std::uint32_t>(arguments[3]);
    }
    const win::SmartTempFile_t image(L"img", 0);
    // The transfer works on a copy, so the file that was named is only read.
    win::CopyFile(TextOf(arguments[2]), image.Path());
    udb::Database_t maps;
    // Done before the device is looked for, so an image without a readable list fails without
    // touching a device.
    ReadMaps(image.Path(), maps);
    const Device_t device = TransferDeviceAt(arguments[0]);
    Run(answer, saysYes, limit, [&](const dxh::TransferContext_t& context) {
        device->SendMapImage(image, maps, TextOf(arguments[1]), context);
    });
}

void Contents(const Arguments_t& arguments, Answer_t& answer) {
    tdb::ProductDir_t::AllowMapInstallation(true);
    const Device_t device = TransferDeviceAt(arguments[0]);
    udb::Database_t maps;
    thr::CancelRequestedFunctor_t nobodyCancels;
    // A plain progress, not ShownPhases_t, so the answer holds nothing but the maps.
    dxh::TransferProgress_t progress;
    KeptMessages_t box;
    box.Watch([&] { device->ReceiveSupplementalMaps(maps, {nobodyCancels, progress, box}); });
    for (const udb::Map_t& map : maps.Maps()) {
        answer.Line(NumberWord(map.ProductId()), NumberWord(map.MapId()),
                    TextWord(map.Name().Str()), TextWord(map.ProductName()));
    }
}

constexpr Verb_t cVerbs[] = {
    {"device install", "PLACE NAME MAPS… [yes]",
     "phase, number as each begins; ok. PLACE as device export takes it, or a unit's link name; "
     "yes is the answer to all questions",
     Install},
    {"device load", "PLACE NAME IMAGE [yes/SIZE]",
     "the same for a finished image alone; cancelled after SIZE bytes", Load},
    {"device contents", "PLACE", "a line a map: product, map id, name, product name", Contents},
};

}  // namespace

std::span<const Verb_t> MapTransferVerbs() {
    return cVerbs;
}

}  // namespace probe
