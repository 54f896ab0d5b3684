#pragma once

#include "GEO/with_alt.h"
#include "UDB/doc_info.h"
#include "UDB/impl/stored_form.h"

// The old documents store the corners and boxes of overlays with altitudes, which are never known.
namespace udb {

template <typename Plain, typename WithAltitude>
Plain ReadStored(doc::Input_t& in) {
    return in.DataVersion() >= gcOldestRecordVersion ? ReadValue<Plain>(in)
                                                     : Plain(ReadValue<WithAltitude>(in));
}

template <typename WithAltitude, typename Plain>
void WriteStored(const Plain& value, doc::Output_t& out) {
    if (out.DataVersion() >= gcOldestRecordVersion) {
        out << value;
    } else {
        out << WithAltitude(value);
    }
}

inline geo::Box_t ReadStoredBox(doc::Input_t& in) {
    return ReadStored<geo::Box_t, geo::BoxWithAlt_t>(in);
}

inline void WriteStoredBox(const geo::Box_t& box, doc::Output_t& out) {
    WriteStored<geo::BoxWithAlt_t>(box, out);
}

}  // namespace udb
