/*
 * Takes a stored Huffman table apart and decodes bit streams with it. ParseHuffmanTable cuts the
 * record into spans for code entries, lookup entries and symbols, and has to succeed first, since
 * the small helpers index those spans unchecked. mdb_get_huffman_sym matches the top of a 32-bit
 * window, directly by a lookup entry or by binary search in SearchCode. HuffmanReader_t keeps a
 * 64-bit window filled, passes on its upper half and consumes the length that comes back.
 * mdb_unpack_huffman drives such a reader to fill a byte buffer.
 */
#include "UNT/core/bits/huffman.h"

#include <algorithm>
#include <utility>
#include <vector>

// A table's record:
//
//     var_fld   length of the rest
//     1 byte    bits 0-3 lookup bits k, bit 4 symbols are packed, bit 5 symbols may repeat
//     1         length F of the longest code
//     1         number of code entries
//     1         bits W of a symbol
//     var_fld   number of symbols; an index of a symbol takes as many bytes as this field
//     ...       code entries, ascending: first code of a run, left-aligned in F bits; length of
//               the run's codes (1 byte); index of its first symbol
//     ...       2^k lookup entries unless k is 0, by the first k bits of a code: a byte, then room
//               for a symbol. With bit 0 set, bits 1-5 are the code's length and its symbol
//               follows. Otherwise they are the first code entry to search, and the last follows.
//     ...       symbols in the order of their codes, each in whole bytes or packed in W bits
namespace unt {

namespace {

using Codes_t = MDB_huffman_tbl_type;

constexpr std::uint64_t BytesFor(std::uint64_t bits) {
    return (bits + 7) / 8;
}

std::size_t CodeEntrySize(const Codes_t& table) {
    return BytesFor(table.max_code_len) + 1 + table.ndx_bytes;
}

std::size_t LookupEntrySize(const Codes_t& table) {
    return 1 + BytesFor(table.sym_bits);
}

// A 12-bit symbol takes 12 bits when packed and 16 otherwise.
unsigned StoredSymbolBits(const Codes_t& table) {
    return table.syms_are_packed ? table.sym_bits : 8 * BytesFor(table.sym_bits);
}

struct CodeEntry_t {
    std::uint32_t firstCode;
    std::uint8_t length;
    std::uint32_t firstSymbol;
};

CodeEntry_t CodeEntry(const Codes_t& table, std::size_t index) {
    const std::size_t codeBytes = BytesFor(table.max_code_len);
    const Bytes_t entry = table.code_tbl.subspan(index * CodeEntrySize(table));
    return {LittleEndian(entry.first(codeBytes)), entry[codeBytes],
            LittleEndian(entry.subspan(codeBytes + 1, table.ndx_bytes))};
}

// The low bit of the first byte decides which accessors apply. 05 42 is direct: length 2, symbol
// 0x42. 00 00 asks for a search from code entry 0 to 0.
struct LookupEntry_t {
    Bytes_t bytes;

    bool IsDirect() const { return Bit(bytes[0], 0); }
    std::uint8_t CodeLength() const { return Bits(bytes[0], 1, 5); }
    std::uint32_t Symbol() const { return LittleEndian(bytes.subspan(1)); }
    int FirstCodeEntry() const { return Bits(bytes[0], 1, 5); }
    int LastCodeEntry() const { return bytes[1]; }
};

LookupEntry_t LookupEntry(const Codes_t& table, std::size_t index) {
    return {table.lkup_tbl.subspan(index * LookupEntrySize(table), LookupEntrySize(table))};
}

// Gathers the bytes that the symbol touches, last one first, then shifts off the bits of its
// predecessor. With 12 packed bits, symbol 1 starts at bit 12: bytes 2 and 1 are joined and
// shifted right by 4. The sum needs 64 bits, because 32 bits that start inside a byte touch five
// bytes.
std::uint32_t Symbol(const Codes_t& table, std::uint64_t index) {
    const unsigned width = StoredSymbolBits(table);
    const std::uint64_t firstBit = index * width;
    std::uint64_t bits = 0;
    for (std::size_t i = BytesFor(firstBit + width); i-- > firstBit / 8;) {
        bits = bits << 8 | table.sym_tbl[i];
    }
    return Bits(static_cast<std::uint32_t>(bits >> firstBit % 8), 0, width);
}

bool IsCodeLength(const Codes_t& table, unsigned length) {
    return 1 <= length && length <= table.max_code_len;
}

// Finds the last entry in the range whose first code is not above the window's, then counts codes
// from there. With F = 3 and a run of 2-bit codes from 010, window bits 011 give (3 - 2) >> 1 = 0,
// the first symbol of that run. The outputs are set only on success.
Status_t SearchCode(const Codes_t& table, std::uint32_t window, int first, int last,
                    std::uint32_t& symbol, std::uint8_t& codeLength) {
    // Also refuses a table without codes, where `last` is -1, and lookup entries that point past
    // the code entries.
    if (first > last || last >= table.n_codes) {
        return Status_t::Failure;
    }
    const std::uint32_t code = window >> (32 - table.max_code_len);
    while (first < last) {
        // Rounding up keeps `middle` above `first`. Rounded down, the range 0 to 1 would never
        // shrink once `first = middle` is taken.
        const int middle = (first + last + 1) / 2;
        if (CodeEntry(table, middle).firstCode <= code) {
            first = middle;
        } else {
            last = middle - 1;
        }
    }
    const CodeEntry_t entry = CodeEntry(table, first);
    // The first entry of the range was never compared, so the code may still lie below it. A
    // length above the longest would make the next shift negative.
    if (entry.firstCode > code || !IsCodeLength(table, entry.length)) {
        return Status_t::Failure;
    }
    const std::uint64_t inRun = (code - entry.firstCode) >> (table.max_code_len - entry.length);
    if (entry.firstSymbol + inRun >= table.n_syms) {
        return Status_t::Failure;
    }
    symbol = Symbol(table, entry.firstSymbol + inRun);
    codeLength = entry.length;
    return Status_t::Ok;
}

// Leaves both spans as they were when too few bytes remain.
Status_t Take(Bytes_t& rest, std::uint64_t size, Bytes_t& taken) {
    if (size > rest.size()) {
        return Status_t::Failure;
    }
    const Bytes_t whole = rest;
    rest = whole.subspan(size);
    taken = whole.first(size);
    return Status_t::Ok;
}

// `length` is how many bytes the number itself took, which for the symbol count is also the size
// of an index.
Status_t TakeNumber(Bytes_t& rest, std::uint32_t& value, std::uint8_t& length) {
    mdb_fbitbuf_tag_type reader;
    UNT_TRY(mdb_fbitbuf_init(rest, 0, 0, reader));
    UNT_TRY(mdb_fbitbuf_get_var_sz(reader, value));
    length = VarFldLength(rest.front());
    rest = rest.subspan(length);
    return Status_t::Ok;
}

}  // namespace

// `table` changes only on success. The assignment then replaces `rec` too, so an owner of the
// bytes must be set after this call.
Status_t ParseHuffmanTable(Bytes_t record, Codes_t& table) {
    std::uint32_t length = 0;
    std::uint8_t lengthBytes = 0;
    Bytes_t rest, head;
    UNT_TRY(TakeNumber(record, length, lengthBytes));
    UNT_TRY(Take(record, length, rest));
    UNT_TRY(Take(rest, 4, head));

    Codes_t parsed;
    parsed.lkup_bits = Bits(head[0], 0, 4);
    parsed.syms_are_packed = Bit(head[0], 4);
    parsed.syms_may_repeat = Bit(head[0], 5);
    parsed.max_code_len = head[1];
    parsed.n_codes = head[2];
    parsed.sym_bits = head[3];
    // A longest code of 0 bits would make SearchCode shift a 32-bit value by 32, and wider symbols
    // would not fit its result.
    for (const unsigned width : {parsed.max_code_len, parsed.sym_bits}) {
        if (width == 0 || width > gcMaxFieldBits) {
            return Status_t::Failure;
        }
    }
    UNT_TRY(TakeNumber(rest, parsed.n_syms, parsed.ndx_bytes));

    const std::size_t lookups = parsed.lkup_bits == 0 ? 0 : 1u << parsed.lkup_bits;
    // Needs 64 bits: 2^29 - 1 symbols of 32 bits come close to 2^34.
    const std::uint64_t symbolBits = std::uint64_t{parsed.n_syms} * StoredSymbolBits(parsed);
    UNT_TRY(Take(rest, parsed.n_codes * CodeEntrySize(parsed), parsed.code_tbl));
    UNT_TRY(Take(rest, lookups * LookupEntrySize(parsed), parsed.lkup_tbl));
    UNT_TRY(Take(rest, BytesFor(symbolBits), parsed.sym_tbl));
    table = parsed;
    return Status_t::Ok;
}

Status_t mdb_get_huffman_sym(const Codes_t& table, std::uint32_t window, std::uint32_t& symbol,
                             std::uint8_t& codeLength) {
    if (table.lkup_bits == 0) {
        return SearchCode(table, window, 0, table.n_codes - 1, symbol, codeLength);
    }
    const LookupEntry_t entry = LookupEntry(table, window >> (32 - table.lkup_bits));
    if (!entry.IsDirect()) {
        return SearchCode(table, window, entry.FirstCodeEntry(), entry.LastCodeEntry(), symbol,
                          codeLength);
    }
    // A length of 0 would let a reader produce symbols without ever moving on.
    if (!IsCodeLength(table, entry.CodeLength())) {
        return Status_t::Failure;
    }
    symbol = entry.Symbol();
    codeLength = entry.CodeLength();
    return Status_t::Ok;
}

// Collects the symbols of direct lookup entries and of the symbol list, sorts them and looks for
// equal neighbours.
bool mdb_check_huffman_duplicates(const Codes_t& table) {
    if (table.syms_may_repeat) {
        return true;
    }
    std::vector<std::uint32_t> symbols;
    for (std::size_t i = 0; i * LookupEntrySize(table) < table.lkup_tbl.size();) {
        const LookupEntry_t entry = LookupEntry(table, i);
        if (entry.IsDirect()) {
            symbols.push_back(entry.Symbol());
        }
        // A short code fills every entry whose number begins with it.
        const bool isShort = entry.IsDirect() && entry.CodeLength() < table.lkup_bits;
        // With 2 lookup bits, a 1-bit code fills two entries, so the step is 1 << (2 - 1) = 2 and
        // its symbol is counted once.
        i += isShort ? 1u << (table.lkup_bits - entry.CodeLength()) : 1;
    }
    // More symbols than the width has values must repeat: 257 of 8 bits, for example. This also
    // spares collecting them.
    if (table.n_syms > std::uint64_t{1} << StoredSymbolBits(table)) {
        return true;
    }
    for (std::uint32_t i = 0; i < table.n_syms; ++i) {
        symbols.push_back(Symbol(table, i));
    }
    std::ranges::sort(symbols);
    return std::ranges::adjacent_find(symbols) != symbols.end();
}

HuffmanReader_t::HuffmanReader_t(const Codes_t& table, mdb_fbitbuf_tag_type bits,
                                 std::uint64_t size, Order_t order)
    : mTable(table), mBits(std::move(bits)), mBytesLeft(size), mOrder(order) {}

Status_t HuffmanReader_t::NextSymbol(const MDB_huffman_tbl_type& table, std::uint32_t& symbol) {
    FillWindow();
    std::uint8_t length = 0;
    if (mdb_get_huffman_sym(table, mWindow >> 32, symbol, length) != Status_t::Ok) {
        // The spare bits at the end need not begin any code.
        return mWindowBits < table.max_code_len ? Status_t::NotFound : Status_t::Failure;
    }
    // Below its filled part the window is zero, so a code may match with bits that the stream does
    // not have. With 00 left, the code 000 matches but needs 3 bits.
    if (length > mWindowBits) {
        return Status_t::NotFound;
    }
    Consume(length);
    return Status_t::Ok;
}

Status_t HuffmanReader_t::NextBits(std::uint32_t& value, unsigned width) {
    if (width > gcMaxFieldBits) {
        return Status_t::Failure;
    }
    FillWindow();
    if (width > mWindowBits) {
        return Status_t::NotFound;
    }
    // Shifts in two steps because a width of 0 would otherwise shift by 64, which is undefined.
    value = static_cast<std::uint32_t>(mWindow >> gcMaxFieldBits >> (gcMaxFieldBits - width));
    Consume(width);
    return Status_t::Ok;
}

// Symbols queue up in `mOutput` until 8 bits are there. The 12-bit symbols 0x123 and 0xABC come
// out as 23, C1, AB. Bits short of a whole byte at the end are never handed out.
Status_t HuffmanReader_t::NextByte(std::uint8_t& byte) {
    while (mOutputBits < 8) {
        std::uint32_t symbol = 0;
        UNT_TRY(NextSymbol(symbol));
        // Masked because a symbol stored in whole bytes may have higher bits set, which would mix
        // into the next symbol.
        mOutput |= std::uint64_t{Bits(symbol, 0, mTable.sym_bits)} << mOutputBits;
        mOutputBits += mTable.sym_bits;
    }
    byte = static_cast<std::uint8_t>(mOutput);
    mOutput >>= 8;
    mOutputBits -= 8;
    return Status_t::Ok;
}

// Callers check first that the window holds that many bits; otherwise the unsigned `mWindowBits`
// would wrap.
void HuffmanReader_t::Consume(unsigned bits) {
    mWindow <<= bits;
    mWindowBits -= bits;
    mConsumedBits += bits;
}

// Tops the window up to at least 32 bits, and at most 39, while bytes last. A failed fetch ends
// the filling just as the end of the stream does.
void HuffmanReader_t::FillWindow() {
    const auto fetch = mOrder == Forwards ? mdb_fbitbuf_fetch_rev : mdb_fbitbuf_rev_fetch;
    std::uint32_t byte = 0;
    while (mWindowBits < gcMaxFieldBits && mBytesLeft > 0 &&
           fetch(mBits, byte, 8) == Status_t::Ok) {
        --mBytesLeft;
        mWindowBits += 8;
        // Puts the byte right below the bits already held: after 10 bits it is shifted by 64 - 18
        // = 46.
        mWindow |= std::uint64_t{byte} << (64 - mWindowBits);
    }
}

Status_t mdb_unpack_huffman(std::span<std::uint8_t> destination, UnpackUntil_t until,
                            const Codes_t& table, Bytes_t source, Unpacked_t& result) {
    HuffmanReader_t reader(table, {.file = {}, .memory = source}, source.size());
    result = {};
    for (std::uint8_t& byte : destination) {
        const Status_t status = reader.NextByte(byte);
        // Updated before the status is checked, so that codes read for an unfinished last byte
        // count as well.
        result.consumed_bits = reader.ConsumedBits();
        if (status != Status_t::Ok) {
            return status == Status_t::NotFound ? Status_t::Ok : status;
        }
        ++result.size;
        if (byte == 0 && until == UnpackUntil_t::Zero) {
            break;
        }
    }
    return Status_t::Ok;
}

}  // namespace unt
