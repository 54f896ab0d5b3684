#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/bits/byte_reader.h"

// Canonical Huffman codes, as labels, texts and the shapes of roads use them.
namespace unt {

// A table's stored record, taken apart and checked.
struct MDB_huffman_tbl_type {
    SharedBytes_t rec;  // keeps the three tables alive; null when the caller does that
    Bytes_t code_tbl, lkup_tbl, sym_tbl;

    std::uint8_t lkup_bits = 0;
    std::uint8_t max_code_len = 0;
    std::uint8_t n_codes = 0;
    std::uint8_t ndx_bytes = 0;
    std::uint8_t sym_bits = 0;
    std::uint32_t n_syms = 0;
    bool syms_are_packed = false;
    bool syms_may_repeat = false;
};

// `record` begins with its length and must outlive the table. Failure unless all parts lie inside
// it, and codes and symbols have 1 to 32 bits.
Status_t ParseHuffmanTable(Bytes_t record, MDB_huffman_tbl_type& table);

// Decodes the code that `window` begins with, at its highest bit. Failure when the table has no
// such code.
Status_t mdb_get_huffman_sym(const MDB_huffman_tbl_type& table, std::uint32_t window,
                             std::uint32_t& symbol, std::uint8_t& codeLength);

// Whether two codes may stand for one symbol.
bool mdb_check_huffman_duplicates(const MDB_huffman_tbl_type& table);

// Decodes a stream piece by piece. All reads answer NotFound when the stream has no whole code
// left, and Failure at a code that the table lacks.
class HuffmanReader_t {
public:
    enum Order_t { Forwards, Backwards };

    // Takes at most `size` bytes from `bits`, highest bit first. The table must outlive the reader.
    HuffmanReader_t(const MDB_huffman_tbl_type& table, mdb_fbitbuf_tag_type bits,
                    std::uint64_t size, Order_t order = Forwards);

    Status_t NextSymbol(std::uint32_t& symbol) { return NextSymbol(mTable, symbol); }
    // For a stream that mixes in the codes of another table.
    Status_t NextSymbol(const MDB_huffman_tbl_type& table, std::uint32_t& symbol);
    // Up to 32 plain bits between two symbols; the first is the highest.
    Status_t NextBits(std::uint32_t& value, unsigned width);
    // Symbols follow each other in the bytes lowest bit first, however wide they are.
    Status_t NextByte(std::uint8_t& byte);

    std::uint64_t ConsumedBits() const { return mConsumedBits; }

private:
    void FillWindow();
    void Consume(unsigned bits);

    const MDB_huffman_tbl_type& mTable;
    mdb_fbitbuf_tag_type mBits;
    std::uint64_t mBytesLeft;
    Order_t mOrder;
    std::uint64_t mConsumedBits = 0;
    std::uint64_t mWindow = 0;  // undecoded bits, from the highest down
    unsigned mWindowBits = 0;
    std::uint64_t mOutput = 0;  // decoded bits, from the lowest up
    unsigned mOutputBits = 0;
};

enum class UnpackUntil_t { Full, Zero };

struct Unpacked_t {
    std::size_t size = 0;  // a final zero included
    std::uint64_t consumed_bits = 0;
};

// Decodes until the destination is full or the source has no whole code left, and on request also
// until a zero byte has been written.
Status_t mdb_unpack_huffman(std::span<std::uint8_t> destination, UnpackUntil_t until,
                            const MDB_huffman_tbl_type& table, Bytes_t source, Unpacked_t& result);

}  // namespace unt
