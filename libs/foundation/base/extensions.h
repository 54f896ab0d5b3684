#pragma once

#include <map>
#include <memory>
#include <string>
#include <utility>

// Objects of any kind that are attached to a record which knows nothing of them.
namespace base::containers {

class Extension_t {
public:
    virtual ~Extension_t() = default;
    virtual std::shared_ptr<Extension_t> Clone() const = 0;
    virtual bool IsSerializable() const { return false; }
};

inline constexpr char cBooleanValueGuid[] = "0BEB892E-CDE2-48C4-A544-C61FD79DAD70";

// One plain value. The identifier tells what it means.
template <typename Value, const char* Identifier>
class ValueExtension_t : public Extension_t {
public:
    explicit ValueExtension_t(const Value& value) : mValue(value) {}
    static const char* Guid() { return Identifier; }

    const Value& GetValue() const { return mValue; }
    std::shared_ptr<Extension_t> Clone() const override {
        return std::make_shared<ValueExtension_t>(*this);
    }

private:
    Value mValue;
};

// The extensions of one record. There may be several of a kind, told apart by a number. Copies of
// the record get copies of their own.
class Extensions_t {
public:
    Extensions_t() = default;
    Extensions_t(const Extensions_t& other);
    Extensions_t& operator=(const Extensions_t& other);
    virtual ~Extensions_t() = default;

    void AddOrReplaceExtension(const char* identifier, std::shared_ptr<Extension_t> extension,
                               unsigned int index);
    // An extension class names its kind with a static `Guid()`.
    template <typename Extension>
    void AddOrReplaceExtension(std::shared_ptr<Extension> extension, unsigned int index) {
        AddOrReplaceExtension(Extension::Guid(), std::move(extension), index);
    }

protected:
    using Key_t = std::pair<std::string, unsigned int>;
    // Mutable, so that a derived class can create an extension from stored data on first access.
    mutable std::map<Key_t, std::shared_ptr<Extension_t>> mExtensions;
};

}  // namespace base::containers
