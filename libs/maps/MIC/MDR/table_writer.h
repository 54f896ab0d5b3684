#pragma once

#include <cstdint>
#include <initializer_list>
#include <vector>

#include "MIC/MDR/output.h"
#include "MIC/bit_buffer.h"
#include "UNT/index/record_reader.h"

namespace mdr {

// The one description of a table's records: it gives their size, what the table's flags say of
// them, and their bytes. So no flag can announce a field that is not there.
//
//     const RecordForm_t<City_t> form({
//         {8 * trim.maps.Width(), &City_t::map},
//         {8 * labelSize, &City_t::label, city_flag::gcLabel},  // left out when `labelSize` is 0
//     });
//     TableWriter_t table(trim.out);
//     for (const City_t& city : cities) {
//         form.Write(city, table);
//     }
//     trim.index.cities = table.Finish(form.Bytes(), form.Flags());
template <typename Record>
class RecordForm_t {
public:
    struct Field_t {
        unsigned bits;  // with 0 the records lack it
        std::uint32_t Record::*value;
        std::uint32_t flags = 0;  // that the table has when its records have the field
    };

    RecordForm_t(std::initializer_list<Field_t> fields) {
        for (const Field_t& field : fields) {
            if (field.bits != 0) {
                mFields.push_back(field);
                mBits += field.bits;
                mFlags |= field.flags;
            }
        }
    }

    unsigned Bits() const { return mBits; }
    unsigned Bytes() const { return mBits / 8; }
    std::uint32_t Flags() const { return mFlags; }

    // Throws Exception_t for a value that its field can't hold.
    template <typename Writer>
    void Write(const Record& record, Writer& table) const {
        for (const Field_t& field : mFields) {
            table.Put(record.*field.value, field.bits);
        }
    }

private:
    std::vector<Field_t> mFields;
    unsigned mBits = 0;
    std::uint32_t mFlags = 0;
};

// Appends one table to a file. Nothing else may be appended before it is finished.
class TableWriter_t {
public:
    explicit TableWriter_t(Output_t& out) : mOut(out), mStart(out.Position()) {}

    // Throws Exception_t when the value has more bits.
    void Put(std::uint32_t value, unsigned bits);
    void Put(std::span<const std::uint8_t> bytes);
    // Appends bits as they stand in the source.
    void Copy(unt::RecordReader_t& in, std::uint64_t bits);

    std::uint64_t BitCount() const { return mStoredBits + mBuffer.bit_count(); }

    // The description of the table for the header; zeros fill its last byte. A packed table states
    // its size and that of its records in bits.
    unt::Table_t Finish(unsigned recordBytes, std::uint32_t flags);
    unt::Table_t FinishPacked(unsigned recordBits, std::uint32_t flags);

private:
    void Flush();  // what does not fill a byte waits for the end
    unt::Table_t Finished(std::uint64_t size, unsigned recordSize, std::uint32_t flags);

    Output_t& mOut;
    std::uint32_t mStart;
    std::uint64_t mStoredBits = 0;
    UTL::bit_buffer mBuffer;
};

}  // namespace mdr
