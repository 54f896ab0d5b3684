#pragma once

#include <compare>
#include <string>
#include <utility>

#include "DOC/fwd.h"
#include "UDB/values/key.h"

// The keys of overlays and of their pictures.
namespace udb {

struct OldGroundOverlayId_t;
struct OldOverlayDataId_t;

// What the keys of both kinds of overlay share. They are ordered and equal by their names, whatever
// the case.
class OverlayKey_t : public Key_t {
public:
    OverlayKey_t() = default;
    explicit OverlayKey_t(const Name_t& name) : mName(name) {}
    explicit OverlayKey_t(const OldOverlayDataId_t& old);

    const Name_t& Name() const override { return mName; }
    void Name(const Name_t& name) { mName = name; }

    void Read(doc::Input_t& in) { mName.Read(in); }
    void Write(doc::Output_t& out) const { mName.Write(out); }

    friend std::weak_ordering operator<=>(const OverlayKey_t& a, const OverlayKey_t& b) {
        return a.mName.Compare(b.mName);
    }
    friend bool operator==(const OverlayKey_t& a, const OverlayKey_t& b) { return (a <=> b) == 0; }

private:
    Name_t mName;
};

class KmlOverlayDataId_t : public OverlayKey_t {
public:
    using OverlayKey_t::OverlayKey_t;
    std::wstring String() const override { return L"KML overlay: " + Name().Str(); }
};

class JnxOverlayDataId_t : public OverlayKey_t {
public:
    using OverlayKey_t::OverlayKey_t;
    std::wstring String() const override { return L"JNX overlay: " + Name().Str(); }
};

// Another key for an overlay whose own is taken: "Maps 10".
KmlOverlayDataId_t NumberedKovlKey(const KmlOverlayDataId_t& key, int number);
JnxOverlayDataId_t NumberedJovlKey(const JnxOverlayDataId_t& key, int number);

// What the keys of ground overlays and tiles share: an ASCII text, ordered by its bytes.
class PictureId_t {
public:
    PictureId_t() = default;
    explicit PictureId_t(std::string text) : mText(std::move(text)) {}
    explicit PictureId_t(const OldGroundOverlayId_t& old);

    const std::string& Text() const { return mText; }
    std::wstring WideText() const;

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    bool LessThan(const PictureId_t& other) const { return *this < other; }
    friend auto operator<=>(const PictureId_t&, const PictureId_t&) = default;

private:
    std::string mText;
};

class KmlGroundOverlayId_t : public PictureId_t {
public:
    using PictureId_t::PictureId_t;
    std::wstring String() const { return L"KML ground overlay: " + WideText(); }
};

class JnxTileId_t : public PictureId_t {
public:
    using PictureId_t::PictureId_t;
    std::wstring String() const { return L"JNX Tile: " + WideText(); }
};

}  // namespace udb
