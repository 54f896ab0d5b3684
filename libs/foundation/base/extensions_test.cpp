#include "base/extensions.h"

#include <gtest/gtest.h>

namespace {

using namespace base::containers;
using Flag_t = ValueExtension_t<bool, cBooleanValueGuid>;

class Record_t : public Extensions_t {
public:
    std::shared_ptr<Flag_t> Flag(unsigned int index) const {
        const auto found = mExtensions.find({cBooleanValueGuid, index});
        return found == mExtensions.end() ? nullptr
                                          : std::dynamic_pointer_cast<Flag_t>(found->second);
    }
};

TEST(Extensions, BelongToOneRecord) {
    Record_t record;
    record.AddOrReplaceExtension(std::make_shared<Flag_t>(false), 0);
    record.AddOrReplaceExtension(std::make_shared<Flag_t>(true), 0);
    const Record_t copy = record;
    EXPECT_TRUE(copy.Flag(0)->GetValue());
    EXPECT_NE(record.Flag(0), copy.Flag(0));
    EXPECT_FALSE(copy.Flag(1));
}

}  // namespace
