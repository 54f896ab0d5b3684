/*
 * Drives a lettered grid with simulated mouse and keyboard input and compares the selected indexes
 * with the expected ones. A string describes the items, one letter each, with H for a header; a
 * second string describes what the user does, and Play turns it into clicks and key presses in
 * that order. Other tests cover layout, random input, menus, drags and right-to-left order. Each
 * test builds its own view and shows it before sending input.
 */
#include <random>

#include "support/control_test.h"
#include "support/lettered_grid.h"

namespace {

using gui::NSNotFound;
using Indexes_t = std::vector<std::size_t>;

class Grid : public ControlTest {
protected:
    // A digit clicks, "*" before it doubles that, "^v<>" are arrows; "s" and "c" hold Shift and
    // Ctrl.
    static Indexes_t Play(LetteredGrid_t& grid, std::string_view events) {
        const std::map<char, Qt::Key> arrows{
            {'^', Qt::Key_Up}, {'v', Qt::Key_Down}, {'<', Qt::Key_Left}, {'>', Qt::Key_Right}};
        char before = ' ';
        for (const char event : events) {
            // Only the character just before counts: in "1s6" the s holds for 6 alone. The letters
            // and "*" do nothing by themselves.
            const auto keys = before == 's'   ? Qt::ShiftModifier
                              : before == 'c' ? Qt::ControlModifier
                                              : Qt::NoModifier;
            if (arrows.contains(event)) {
                Press(grid, arrows.at(event), keys);
            } else if (event >= '0' && event <= '9') {
                const QPoint point = grid.Reveal(event - '0');
                before == '*' ? DoubleClick(grid, point) : Click(grid, point, keys);
            }
            before = event;
        }
        return grid.selectedItemIndexes().indexes();
    }
};

TEST_F(Grid, HeadersHaveRowsOfTheirOwnAndABurstOfResizesIsLaidOutLater) {
    LetteredGrid_t grid(3, "HabcdHe");
    constexpr std::size_t _ = NSNotFound;
    EXPECT_EQ((Indexes_t{0, _, _, 1, 2, 3, 4, _, _, 5, _, _, 6}), grid.tableViewItems());
    // Row 3 holds header 5 and so has no table item, while row 4 starts at cell 4 * 3 = 12.
    EXPECT_EQ(_, grid.tableViewItemIndexForColumn(0, 3));
    EXPECT_EQ(12u, grid.tableViewItemIndexForColumn(0, 4));
    Show(grid);
    grid.resize(400, 100);
    grid.resize(90, 100);
    // Still the 5 rows that 3 columns need, since the new layout has not run yet. Later a single
    // column is left, and 7 items take 7 rows.
    EXPECT_EQ(5u, grid.rowCount());
    EXPECT_TRUE(WaitUntil([&] { return grid.rowCount() == 7; }));
}

TEST_F(Grid, ClicksAndArrowsSelect) {
    // For example, "1s3c1<" selects 1, extends to 1 to 3, and takes out 1, which leaves 2 and 3;
    // Left then starts from 2 and gives 1. With "HHH" there is nothing to select.
    const std::tuple<const char*, const char*, Indexes_t> cases[] = {
        {"HabcdHe", "2v", {4}},         {"HabcdHe", "1s6", {1, 2, 3, 4, 6}},
        {"HabcdHe", "2vv", {6}},        {"HabcdHe", "6^^", {1}},
        {"HabcdHe", "2<<", {1}},        {"HabcdHe", "4s>s>", {4, 6}},
        {"HabcdHe", "v", {1}},          {"HabcdHe", "s3>", {4}},
        {"HabcdHe", "1s3c1<", {1}},     {"HabcdHe", "1s3c2", {1, 3}},
        {"HabcdHe", "2c2s3s4", {3, 4}}, {"HabcdHe", "1s4*3s>", {3, 4}},
        {"abcde", "0<^", {0}},          {"abcde", "4^", {1}},
        {"abcde", "1<", {0}},           {"HHH", "v>", {}},
        {"HabHHcHH", "2>", {5}},        {"HabHHcHH", "5<", {2}},
        {"HabHHcHH", "2v", {5}},        {"HabHHcHH", "5^", {1}},
        {"HabHHcHH", "5>", {5}},        {"HabHHcHH", "5v", {5}},
        {"HabHHcHH", "5sv", {5}},       {"HHaH", "2<^", {2}},
        {"abcde", "c3>", {4}},          {"abcde", "c2s4", {2, 3, 4}},
        {"HabHHcHH", "3v", {5}},        {"HabHHcHH", "4<", {2}},
    };
    for (const auto& [items, events, selected] : cases) {
        LetteredGrid_t grid(3, items);
        Show(grid);
        EXPECT_EQ(selected, Play(grid, events)) << items << " " << events;
    }
}

TEST_F(Grid, RandomUseSelectsOnlyItemsThatExist) {
    LetteredGrid_t grid(3, "aHHbcdefHH");
    Show(grid);
    // The fixed seed gives the same sequence on every run, so a failure can be repeated.
    std::mt19937 random(3);
    const std::string_view events = "0123456789^v<>^v<>ssscc*";
    for (int step = 0; step < 600; ++step) {
        if (step % 20 == 0) {
            grid.resize(80 + static_cast<int>(random() % 300), 100);
            step % 60 == 0 ? grid.reloadData() : grid.layoutTable();
        }
        // Play starts afresh with each pair, so a modifier has an effect only as the first of the
        // two.
        const std::string pair{events[random() % events.size()], events[random() % events.size()]};
        const Indexes_t selected = Play(grid, pair);
        // The indexes are in ascending order, so the last one is the largest; the grid has 10
        // items, headers included.
        ASSERT_TRUE(selected.empty() || selected.back() < 10);
    }
}

TEST_F(Grid, MenusAndDragsAreForTheSelection) {
    struct Asked_t : LetteredGrid_t {
        using LetteredGrid_t::LetteredGrid_t;
        // selectControlClickAtIndex needs an explicit yes; without an answer a right click would
        // select nothing.
        std::optional<bool> canSelectIndexes(const gui::IndexSet_t&) override { return true; }
        std::unique_ptr<QMenu> menuForSelectedIndexes(const gui::IndexSet_t& items,
                                                      const QInputEvent&) override {
            menu = items.indexes();
            return nullptr;
        }
        std::unique_ptr<QMimeData> dragDataForSelectedIndexes(
            const gui::IndexSet_t& items) override {
            dragged = items.indexes();
            // Without data mouseMoveEvent stops before QDrag::exec, which would hold up the test
            // until a drop.
            return nullptr;
        }
        Indexes_t menu, dragged;
    } grid(3, "abc");
    Show(grid);
    Click(grid, grid.Reveal(1), {}, Qt::RightButton);
    EXPECT_EQ(Indexes_t{1}, grid.menu);
    Play(grid, "0s1");
    Click(grid, grid.Reveal(1), {}, Qt::RightButton);
    EXPECT_EQ((Indexes_t{0, 1}), grid.menu);
    Click(grid, grid.Reveal(2), {}, Qt::RightButton);
    EXPECT_EQ(Indexes_t{2}, grid.menu);
    EXPECT_EQ(Indexes_t{1}, Play(grid, "<"));
    // Selects 0 to 2, then takes out 2 with Ctrl. No drag can start from the item just removed,
    // but one from 0 carries 0 and 1.
    Play(grid, "0s2c2");
    EXPECT_FALSE(grid.canDragRowsAtPoint(grid.Reveal(2)));
    QTest::mousePress(WindowOf(grid), Qt::LeftButton, {}, grid.Reveal(0));
    QTest::mouseMove(WindowOf(grid), grid.Reveal(1));
    QTest::mouseRelease(WindowOf(grid), Qt::LeftButton);
    EXPECT_EQ((Indexes_t{0, 1}), grid.dragged);

    const QPixmap plain = Filled(61, 40, Qt::white);
    EXPECT_EQ(plain.toImage(), Asked_t::overlayDragImage(plain, 1).toImage());
    const QImage badged = Asked_t::overlayDragImage(plain, 12).toImage();
    EXPECT_TRUE(badged.pixelColor(18, 20) == Qt::red && badged.pixelColor(16, 20) == Qt::white);
}

TEST_F(Grid, RunsFromRightToLeftWhereTextsDo) {
    LetteredGrid_t grid(3, "abcde");
    grid.setLayoutDirection(Qt::RightToLeft);
    Show(grid);
    EXPECT_GT(grid.frameForItemIndex(0).x(), grid.frameForItemIndex(1).x());
    Click(*grid.viewport(), grid.Reveal(1));
    EXPECT_TRUE(grid.selectedItemIndexes().contains(1));
    // Left leads to the next item in a mirrored grid, here from 1 to 2.
    EXPECT_EQ(Indexes_t{2}, Play(grid, "<"));
}

TEST_F(Grid, AClickOnEmptySpaceKeepsACollectionsSelection) {
    gui::Base_NoEmptySelectionCollectionView collection;
    auto* view = new QWidget;
    view->resize(40, 40);
    collection.appendItem(std::make_unique<gui::CollectionViewItem_t>(view, nullptr));
    Show(collection);
    // Selects the only item through its view, so that the second click meets a selection it must
    // keep.
    Click(*view, {9, 9});
    Click(*collection.viewport(), {120, 100});
    EXPECT_TRUE(collection.itemAtIndex(0).isSelected());
}

}  // namespace
