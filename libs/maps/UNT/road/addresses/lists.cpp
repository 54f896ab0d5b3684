/*
 * Decodes run-length coded lists that give each numbered node a value for side A and side B, and
 * the label masks coded in a similar way. The state passed in holds the offset, the bytes left and
 * the nodes left in the current run, so each call goes on where the last one stopped, and `in`
 * lends only its file. A new run is read when the old one is used up.
 */
#include "UNT/road/addresses/lists.h"

namespace unt {
namespace {

constexpr std::int32_t cNone = mdb_list_state_type::cNone;
constexpr std::uint32_t cAllFourLabels = 0xF;

// A run begins with a byte: five bits for its length less 1, and three for its kind. The kind
// Longer has a second such byte, with the upper bits of the length.
enum class Run_t { Both, SideA, SideB, Each, NoneOnBoth, NoneOnA, NoneOnB, Longer };

// `left` is checked first, as it is unsigned and would wrap. Position and rest change only after a
// successful read.
Status_t Take(const File_t& file, FilePos_t& pos, std::uint32_t& left, std::size_t size,
              std::uint32_t& value) {
    if (size > left) {
        return Status_t::Failure;
    }
    UNT_TRY(mdb_fread_number(file, pos, value, size));
    pos += size;
    left -= size;
    return Status_t::Ok;
}

Status_t TakeValue(mdb_list_state_type& list, const File_t& file, std::int32_t& value) {
    std::uint32_t stored = 0;
    UNT_TRY(Take(file, list.data_ofs, list.data_left, list.item_width, stored));
    value = static_cast<std::int32_t>(stored);
    return Status_t::Ok;
}

Status_t BeginRun(mdb_list_state_type& list, const File_t& file, Run_t& kind) {
    std::uint32_t byte = 0;
    UNT_TRY(Take(file, list.data_ofs, list.data_left, 1, byte));
    list.repeat = Bits(byte, 0, 5) + 1;
    if (Run_t(Bits(byte, 5, 3)) == Run_t::Longer) {
        UNT_TRY(Take(file, list.data_ofs, list.data_left, 1, byte));
        // The second byte adds multiples of 32, so a run has at most 32 + 31 * 32 = 1024 nodes.
        // Its kind replaces Longer.
        list.repeat += Bits(byte, 0, 5) << 5;
    }
    kind = Run_t(Bits(byte, 5, 3));
    return Status_t::Ok;
}

// A side that the kind does not mention keeps the value of the run before. If the second byte says
// Longer again, both sides do.
Status_t ReadRun(mdb_list_state_type& list, const File_t& file) {
    using enum Run_t;
    Run_t kind = Both;
    UNT_TRY(BeginRun(list, file, kind));
    if (kind == Both || kind == SideA || kind == Each) {
        UNT_TRY(TakeValue(list, file, list.val_a));
    } else if (kind == NoneOnBoth || kind == NoneOnA) {
        list.val_a = cNone;
    }
    if (kind == SideB || kind == Each) {
        UNT_TRY(TakeValue(list, file, list.val_b));
    } else if (kind == NoneOnBoth || kind == NoneOnB) {
        list.val_b = cNone;
    } else if (kind == Both) {
        list.val_b = list.val_a;
    }
    return Status_t::Ok;
}

}  // namespace

Status_t mdb_get_nxt_list_item(mdb_list_state_type& list, mdb_fbuf_type& in) {
    // A negative count never runs down: the values already set hold for every node, and `done`
    // tells that no more will come.
    if (list.repeat < 0) {
        list.done = true;
        return Status_t::Ok;
    }
    if (list.repeat == 0) {
        if (list.data_left == 0) {
            list.done = true;
            list.val_a = list.val_b = cNone;
            return Status_t::Ok;
        }
        UNT_TRY(ReadRun(list, in.file));
    }
    // The current node is part of the run, also of one just read.
    --list.repeat;
    return Status_t::Ok;
}

// For a list whose first run leaves out a value that the caller knows. The count is not lowered,
// so the next mdb_get_nxt_list_item() still hands out this run for the first node. An empty list
// fails.
Status_t get_defaulted_first_list_item(mdb_list_state_type& list, mdb_fbuf_type& in,
                                       std::int32_t defaultValue) {
    using enum Run_t;
    Run_t kind = Both;
    UNT_TRY(BeginRun(list, in.file, kind));
    // Relies on the order of Run_t: the kinds behind NoneOnBoth need an earlier value or a second
    // length byte.
    if (kind > NoneOnBoth) {
        return Status_t::Failure;
    }
    list.val_a = kind == Both || kind == SideA || kind == Each ? defaultValue : cNone;
    list.val_b = kind == Both || kind == SideB ? defaultValue : cNone;
    return kind == Each ? TakeValue(list, in.file, list.val_b) : Status_t::Ok;
}

// A run begins with a byte: six bits for its length less 1, and two for the size of the word of
// masks that follows. Without one, the next mask of the old word applies.
Status_t mdb_get_nxt_lbl_mask(mdb_lbl_mask_state_type& masks, mdb_fbuf_type& in,
                              unsigned labelCount) {
    if (masks.lbl_mask_repeat > 0) {
        --masks.lbl_mask_repeat;
        return Status_t::Ok;
    }
    if (masks.lbl_mask_len == 0) {
        masks.lbl_mask = cAllFourLabels;
        return Status_t::Ok;
    }
    std::uint32_t byte = 0;
    UNT_TRY(Take(in.file, masks.lbl_mask_ofs, masks.lbl_mask_len, 1, byte));
    // Stays one less than the run's length, since this call serves its first node.
    masks.lbl_mask_repeat = Bits(byte, 0, 6);
    if (const std::size_t size = Bits(byte, 6, 2); size != 0) {
        return Take(in.file, masks.lbl_mask_ofs, masks.lbl_mask_len, size, masks.lbl_mask);
    }
    // A word holds the masks of several runs, the lowest first. With two labels 0b1001 means mask
    // 1, then mask 2, so only the low `labelCount` bits belong to the current run.
    masks.lbl_mask >>= labelCount;
    return Status_t::Ok;
}

}  // namespace unt
