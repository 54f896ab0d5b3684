/*
 * Decides which products are due for an update reminder. NewestOfReminderGroups cuts a list down
 * to one product for each group; IsDueForReminder judges a single product by its install type, a
 * sample region, its map access and the time that has passed. The date of a reminder that was
 * shown is not recorded here.
 */
#include "TDB/reminders.h"

#include <map>
#include <optional>

#include "GLO/time_span.h"
#include "TDB/installed_maps.h"
#include "TDB/map_access.h"
#include "TDB/product/product.h"
#include "TDB/registry.h"

namespace tdb {

namespace {

constexpr double cDay = 24 * 60 * 60;
constexpr glo::TimeSpan_t cUntilFirstReminder(365 * cDay);
constexpr glo::TimeSpan_t cBetweenReminders(30 * cDay);

// One region stands for the whole product when MapAccess is asked. Without any region the product
// is not due.
std::optional<std::uint32_t> FirstRegion(const Product_t& product) {
    if (product.IsPartiallyInstalled()) {
        const auto& ids = InstalledMaps().Load(product.Id()).mapIds;
        return ids.empty() ? std::nullopt : std::optional(*ids.begin());
    }
    const auto leaves = product.RegionDir()->Leaves();  // a group has no maps of its own
    return leaves.empty() ? std::nullopt : std::optional(leaves.front()->Id());
}

bool HasWaitedLongEnough(const Product_t& product) {
    const std::optional<glo::Time_t> lastReminder = Registry().GetProductNagDate(product.Id());
    try {
        // With no reminder yet, a file written on day 0 is due after day 365; a reminder on day
        // 400 makes it due again after day 430.
        glo::Time_t due = lastReminder.value_or(product.FileTime());
        due += lastReminder ? cBetweenReminders : cUntilFirstReminder;
        return due < glo::Time_t();
    } catch (const base::except::OutOfRange_t&) {
        if (lastReminder) {  // a damaged setting would stop the reminders for ever
            // Starts a new wait of 30 days from now. Without a stored reminder the bad time came
            // from the file, and nothing is written.
            Registry().SetProductNagDate(product.Id());
        }
        return false;
    }
}

}  // namespace

std::vector<const Product_t*> NewestOfReminderGroups(
    const std::vector<const Product_t*>& products) {
    std::map<std::uint16_t, const Product_t*> byGroup;
    for (const Product_t* product : products) {
        if (const auto& group = product->UpdateReminderGroup()) {
            // A group seen for the first time gets a null entry, hence the check below.
            const Product_t*& kept = byGroup[*group];
            if (kept == nullptr || product->Version() > kept->Version()) {
                kept = product;
            }
        }
    }
    std::vector<const Product_t*> newest;
    for (const auto& [group, product] : byGroup) {
        newest.push_back(product);
    }
    return newest;
}

bool IsDueForReminder(const Product_t& product) {
    if (ProductIsFromCard(product.InstallType())) {
        return false;
    }
    const std::optional<std::uint32_t> region = FirstRegion(product);
    return region && MapAccess().RequiresNagMessage(product, *region) &&
           HasWaitedLongEnough(product);
}

}  // namespace tdb
