#pragma once

#include <array>
#include <cstdint>

// Names a feature of a map, a place on it or a node of a route, across a whole map product.
//
// The map engine makes these keys and alone knows what the fields mean, which depends on
// `qid_kind`. User data stores them, so the 16 bytes never change their layout: the fields follow
// each other little-endian, and the number in a name is the field's first byte.
struct MDB_qmap_id_type {
    using Bytes_t = std::array<std::uint8_t, 16>;

    std::uint32_t qid_w0 = 0;
    std::uint32_t qid_w4 = 0;
    std::uint8_t qid_kind = 0;
    std::uint8_t qid_b9 = 0;
    std::uint8_t qid_b10 = 0;
    std::uint8_t qid_b11 = 0;
    std::uint16_t qid_h12 = 0;
    std::uint16_t qid_h14 = 0;

    static constexpr MDB_qmap_id_type FromBytes(const Bytes_t& b) {
        const auto half = [&b](int at) -> std::uint16_t { return b[at] | b[at + 1] << 8; };
        const auto word = [&half](int at) { return half(at) | std::uint32_t{half(at + 2)} << 16; };
        return {word(0), word(4), b[8], b[9], b[10], b[11], half(12), half(14)};
    }

    constexpr Bytes_t Bytes() const {
        const std::uint32_t kindToB11 = qid_kind | qid_b9 << 8 | std::uint32_t{qid_h10()} << 16;
        const std::uint32_t words[] = {qid_w0, qid_w4, kindToB11, qid_w12()};
        Bytes_t bytes{};
        for (unsigned i = 0; i < bytes.size(); ++i) {
            bytes[i] = static_cast<std::uint8_t>(words[i / 4] >> i % 4 * 8);
        }
        return bytes;
    }

    // Some kinds use two neighbouring fields as one.
    constexpr std::uint16_t qid_h10() const { return qid_b10 | qid_b11 << 8; }
    constexpr std::uint32_t qid_w12() const { return qid_h12 | std::uint32_t{qid_h14} << 16; }
    constexpr void set_qid_h10(std::uint16_t value) {
        qid_b10 = static_cast<std::uint8_t>(value);
        qid_b11 = static_cast<std::uint8_t>(value >> 8);
    }
    constexpr void set_qid_w12(std::uint32_t value) {
        qid_h12 = static_cast<std::uint16_t>(value);
        qid_h14 = static_cast<std::uint16_t>(value >> 16);
    }

    friend bool operator==(const MDB_qmap_id_type&, const MDB_qmap_id_type&) = default;
};
