/*
 * Passes each call on to DiskImpl_t, which holds the header, the first sector and the partitions.
 * Getters read through Header() or FirstSector(), while setters go through ChangeHeader(), and
 * Commit() is what brings changes safely to the storage. Only the texts for date, time and version
 * and the decision in IsPreprogrammed() are worked out here.
 */
#include "DSK/disk.h"

#include "DSK/impl/disk_impl.h"
#include "DSK/impl/preprogrammed.h"

namespace dsk {

namespace {

constexpr unsigned int gcYearsPerCentury = 100;

// No zeros are put in front: 3, 5 and 26 with a slash give "3/5/26", and the year 2005 appears as
// 5.
std::wstring Joined(unsigned int first, unsigned int second, unsigned int third, wchar_t between) {
    return std::to_wstring(first) + between + std::to_wstring(second) + between +
           std::to_wstring(third);
}

}  // namespace

Disk_t::Disk_t(const glo::SmartPtr_t<Media_t>& media, std::uint64_t cacheSize,
               const Geometry_t& geometry, bool isDemo)
    : mImpl(std::make_unique<DiskImpl_t>(media, cacheSize, geometry, isDemo)) {}

Disk_t::Disk_t(const glo::SmartPtr_t<Media_t>& media, std::uint64_t cacheSize)
    : mImpl(std::make_unique<DiskImpl_t>(media, cacheSize)) {}

Disk_t::Disk_t(const Disk_t& other, const glo::SmartPtr_t<Media_t>& media)
    : mImpl(std::make_unique<DiskImpl_t>(*other.mImpl, media)) {}

// Defined here because the header only declares DiskImpl_t, and the unique_ptr needs the complete
// type to delete it.
Disk_t::~Disk_t() = default;

void Disk_t::Commit() {
    mImpl->Commit();
}

std::uint64_t Disk_t::PartitionCount() const {
    return mImpl->FirstSector().partitions.size();
}

Partition_t& Disk_t::CreatePartition(const std::wstring& label, const PartitionParams_t& params,
                                     bool isNotPreprogrammed) {
    return mImpl->CreatePartition(label, params, isNotPreprogrammed);
}

Partition_t& Disk_t::GetPartition(std::uint64_t number) const {
    return mImpl->GetPartition(number);
}

void Disk_t::PartitionMagic() {
    mImpl->ShrinkLastPartition();
}

std::uint32_t Disk_t::Size() const {
    return mImpl->Header().geometry.Capacity();
}

std::uint32_t Disk_t::UnpartitionedSectors() const {
    return mImpl->UnpartitionedSectors();
}

std::wstring Disk_t::Date() const {
    const glo::Time_t& time = mImpl->Header().created;
    return Joined(time.MonthUtc(), time.DayUtc(), time.YearUtc() % gcYearsPerCentury, L'/');
}

std::wstring Disk_t::Time() const {
    const glo::Time_t& time = mImpl->Header().created;
    return Joined(time.HourUtc(), time.MinuteUtc(), time.SecondUtc(), L':');
}

std::wstring Disk_t::Version() const {
    const unsigned int version = mImpl->Header().version;
    // Version 105 splits into 1 and 5; a minor part of one digit gets a zero in front, which gives
    // "1.05" and not "1.5".
    const std::wstring minor = std::to_wstring(version % ImageHeader_t::gcMinorVersions);
    return std::to_wstring(version / ImageHeader_t::gcMinorVersions) +
           (minor.size() == 1 ? L".0" : L".") + minor;
}

void Disk_t::Version(short version) {
    mImpl->ChangeHeader().version = static_cast<std::uint16_t>(version);
}

std::wstring Disk_t::PartNumber() const {
    return mImpl->Header().partNumber;
}

void Disk_t::PartNumber(const std::wstring& partNumber) {
    // The text is converted before it is stored, so the getter may return something other than
    // what was given.
    mImpl->ChangeHeader().partNumber = StorablePartNumber(partNumber);
}

bool Disk_t::IsPreprogrammed() const {
    const PreprogrammedProducts_t& products = PreprogrammedProducts_t::Known();
    // The flag works in reverse: a cleared bit means preprogrammed. These tests need only the
    // header and the name, so they come before the one that may have to read directories.
    if ((mImpl->Header().flags & ImageHeader_t::gcNotPreprogrammed) == 0 ||
        products.IsProductPath(Pathname()) || products.HasPartNumber(PartNumber())) {
        return true;
    }
    // The order matters: GetPartition() throws when there is no partition, and an unformatted one
    // has no root to compare.
    return PartitionCount() > 0 && mImpl->GetPartition(0).IsFormatted() &&
           products.HasRootDirectory(GetPartition(0).RootDirectory());
}

bool Disk_t::IsDemo() const {
    return mImpl->Header().isDemo;
}

std::wstring Disk_t::Label() const {
    return mImpl->FirstSector().bootRecord.Label();
}

std::wstring Disk_t::Pathname() const {
    return mImpl->Media()->Name();
}

glo::SmartPtr_t<Media_t> Disk_t::Media() const {
    return mImpl->Media();
}

}  // namespace dsk
