#pragma once

#include <concepts>
#include <map>
#include <memory>
#include <vector>

#include "DOC/fwd.h"
#include "GLO/auto_ptr.h"
#include "base/extensions.h"

namespace udb {

// Records end with their extensions from this data version on.
inline constexpr unsigned short gcFirstVersionWithExtensions = 188;

// An extension that can be stored derives from this too, and its IsSerializable() is true.
class SerializableIntf_t {
public:
    virtual ~SerializableIntf_t() = default;
    virtual void Read(doc::Input_t& in) = 0;
    virtual void Write(doc::Output_t& out) const = 0;
};

// The extensions of a record, which go into its document with it.
//
// Reading keeps each as raw bytes. It becomes an object when somebody first asks for its kind, so
// kinds that this program does not know are written back as they came. Since const members convert,
// only one thread may use the object at a time.
class Extensions_t : public base::containers::Extensions_t {
public:
    using Extension_t = base::containers::Extension_t;
    using ExtensionKey_t = Key_t;  // the kind's GUID, and the number among those of that kind
    using ExtensionBlob_t = std::vector<char>;

    // Copies are deep; a move keeps the objects.
    Extensions_t() = default;
    Extensions_t(const Extensions_t&) = default;
    Extensions_t(Extensions_t&& other) noexcept;
    Extensions_t& operator=(const Extensions_t&) = default;
    Extensions_t& operator=(Extensions_t&& other) noexcept;

    bool empty() const { return mExtensions.empty() && mRaw.empty(); }

    // Empty when there is none. One that its own kind can't read is dropped.
    template <typename Kind>
    std::shared_ptr<const Kind> GetExtension(unsigned int number) const {
        return Find<Kind>(number);
    }
    template <typename Kind>
    std::shared_ptr<Kind> GetExtension(unsigned int number) {
        return Find<Kind>(number);
    }

    template <typename Kind>
    bool ContainsExtension(unsigned int number) const {
        const ExtensionKey_t key(Kind::Guid(), number);
        return mExtensions.contains(key) || mRaw.contains(key);
    }

    // Reads the raw record of that key into a new object, and takes the object over. Without such
    // a record, or when it can't be read, the result is empty and the object stays with the caller.
    std::shared_ptr<Extension_t> LoadExtension(const ExtensionKey_t& key,
                                               glo::AutoPtr<Extension_t>& object) const;

    // Adds to what is there. Of two raw records with one key the first is kept.
    void Read(doc::Input_t& in);
    // The objects that can be stored, then the raw records. So an object wins over a raw record of
    // its key when they are read back.
    void Write(doc::Output_t& out) const;

private:
    template <typename Kind>
    std::shared_ptr<Kind> Find(unsigned int number) const {
        const ExtensionKey_t key(Kind::Guid(), number);
        if (const auto loaded = mExtensions.find(key); loaded != mExtensions.end()) {
            return std::dynamic_pointer_cast<Kind>(loaded->second);
        }
        if constexpr (std::derived_from<Kind, SerializableIntf_t>) {
            glo::AutoPtr<Extension_t> object(new Kind);
            return std::dynamic_pointer_cast<Kind>(LoadExtension(key, object));
        }
        return nullptr;
    }

    mutable std::map<ExtensionKey_t, ExtensionBlob_t> mRaw;
};

}  // namespace udb
