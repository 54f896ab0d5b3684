#pragma once

#include <cstdint>
#include <string>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/tile/details/declared_fields.h"
#include "UNT/tile/details/point_details.h"

namespace unt {

// The details of an extended point as bits in RGN. This reads the fields that a point's own record
// and the item of a list have alike.
//
// A field is there when the tile declares it, the details have not ended, and its presence bit is
// set. So details that end early need no bits for the fields that they lack.
class DetailStream_t {
public:
    DetailStream_t(MDB_work_area_type& wa, MDB_upinfo_tag_type& info) : mWa(wa), mInfo(info) {}

    Status_t Fetch(std::uint32_t& value, unsigned width) {
        return mdb_fbitbuf_fetch(in, value, width);
    }
    Status_t FetchFlag(bool& isSet);
    // A presence bit, and then the value.
    Status_t FetchOptional(std::uint32_t& value, unsigned width);
    bool HasEnded() const { return mdb_fbitbuf_tell_bit_pos(in) / 8 >= end; }
    Status_t IsPresent(PoiField_t field, bool& isPresent);

    // Goes on behind a name whose text lies in RGN.
    Status_t SkipName(std::uint32_t label);

    // Leaves `phone_txt` raw.
    Status_t ReadPhone();
    // The brand, the second label, a phone format and the block.
    Status_t ReadEarlyFields();
    // A phone format, `val24`, the opening times and `ext_flags`.
    Status_t ReadLateFields();

    mdb_fbitbuf_tag_type in;
    FilePos_t end = 0;

private:
    Status_t ReadOptional(PoiField_t field, std::uint32_t& value, unsigned width);
    Status_t SkipBytes(std::uint32_t count);
    Status_t ReadPhoneFormat(PoiField_t field);
    Status_t ReadBlock();
    Status_t mdb_read_opening_dtm_offsets();
    Status_t mdb_read_pinfo_ext_flags();
    void PutFormattedPhone(const std::string& formatted);

    MDB_work_area_type& mWa;
    MDB_upinfo_tag_type& mInfo;
    std::string mPhone;
};

}  // namespace unt
