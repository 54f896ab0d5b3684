// The stored block. Numbers have 64 bits:
//
//     count
//     for each: GUID text, number, size, that many bytes of payload
//
// A payload is a document of its own: a header, then what the extension writes.
#include "UDB/extensions/extensions.h"

#include <cstdint>
#include <utility>

#include "BIN/stringstream.h"
#include "DOC/exception.h"
#include "DOC/input.h"
#include "DOC/output.h"

namespace udb {

namespace {

using ExtensionKey_t = Extensions_t::ExtensionKey_t;
using Blob_t = Extensions_t::ExtensionBlob_t;

// The two base classes are unrelated, so only a dynamic cast leads from one to the other. A kind
// whose IsSerializable() is true without deriving from SerializableIntf_t fails the assertion.
SerializableIntf_t& Serializable(base::containers::Extension_t& extension) {
    auto* serializable = dynamic_cast<SerializableIntf_t*>(&extension);
    base::Assert(serializable != nullptr);
    return *serializable;
}

bool ReadPayload(const Blob_t& payload, SerializableIntf_t& extension) {
    bin::stringstream stream(payload);
    try {
        doc::Input_t in(stream, false);
        extension.Read(in);
        return !in.Failed();
    } catch (const doc::InvalidRecordTypeException_t&) {  // it doesn't begin with a header
        return false;
    }
}

// The header is that of the surrounding document, so a payload read from an older document gets
// the new header once it has become an object.
Blob_t PayloadOf(const SerializableIntf_t& extension, const doc::Info_t& header) {
    bin::stringstream stream;
    doc::Output_t out(header, stream);
    extension.Write(out);
    return std::move(stream.Buffer());
}

std::pair<ExtensionKey_t, Blob_t> ReadRecord(doc::Input_t& in) {
    std::string guid;
    std::uint64_t number = 0;
    std::uint64_t size = 0;
    in >> guid >> number >> size;
    Blob_t payload;
    // Checked before the buffer is made: a damaged size, say 2^32 + 1 with one byte left, fails
    // here and doesn't ask for 4 GB.
    if (size > in.Stream().RemainingSize()) {
        in.Fail();
    } else if (size > 0) {
        payload.resize(size);
        in.Stream().BinInput(payload.data(), size);
    }
    // Only the low 32 bits of the number are kept: 2^32 + 5 becomes 5.
    return {{guid, static_cast<unsigned int>(number)}, std::move(payload)};
}

void WriteRecord(doc::Output_t& out, const ExtensionKey_t& key, const Blob_t& payload) {
    out << key.first << std::uint64_t{key.second} << std::uint64_t{payload.size()};
    out.Stream().write(payload.data(), payload.size());
}

}  // namespace

Extensions_t::Extensions_t(Extensions_t&& other) noexcept {
    *this = std::move(other);
}

// The exchange leaves the other object empty for certain, which a plain move of the maps would not
// promise.
Extensions_t& Extensions_t::operator=(Extensions_t&& other) noexcept {
    mExtensions = std::exchange(other.mExtensions, {});
    mRaw = std::exchange(other.mRaw, {});
    return *this;
}

std::shared_ptr<Extensions_t::Extension_t> Extensions_t::LoadExtension(
    const ExtensionKey_t& key, glo::AutoPtr<Extension_t>& object) const {
    // This comes before the record is taken out, so a refused object leaves the raw bytes in
    // place.
    if (!object || !object->IsSerializable()) {
        return nullptr;
    }
    SerializableIntf_t& serializable = Serializable(*object);
    // Taking the record out means that a key is never both raw and loaded after a conversion, and
    // that an unreadable payload is gone after the first attempt.
    const auto raw = mRaw.extract(key);
    if (raw.empty() || !ReadPayload(raw.mapped(), serializable)) {
        return nullptr;
    }
    return mExtensions[key] = std::shared_ptr<Extension_t>(object.Release());
}

void Extensions_t::Read(doc::Input_t& in) {
    std::map<ExtensionKey_t, Blob_t> read;
    std::uint64_t count = 0;
    // A count that is too large does no harm to the loop: it ends at the first record that fails.
    for (in >> count; count > 0 && !in.Failed(); --count) {
        read.insert(ReadRecord(in));
    }
    // All or nothing: after a failure no record of this block is taken over. The merge leaves keys
    // alone that are already in mRaw.
    if (!in.Failed()) {
        mRaw.merge(read);
    }
}

void Extensions_t::Write(doc::Output_t& out) const {
    // The payloads are made first because the count stands before the records and must leave out
    // the objects that can't be stored.
    std::map<ExtensionKey_t, Blob_t> loaded;
    for (const auto& [key, extension] : mExtensions) {
        if (extension && extension->IsSerializable()) {
            loaded.emplace(key, PayloadOf(Serializable(*extension), out.Info()));
        }
    }
    // A key that is in both maps counts twice, as it is written twice.
    out << std::uint64_t{loaded.size() + mRaw.size()};
    for (const auto* records : {&loaded, &mRaw}) {
        for (const auto& [key, payload] : *records) {
            WriteRecord(out, key, payload);
        }
    }
}

}  // namespace udb
