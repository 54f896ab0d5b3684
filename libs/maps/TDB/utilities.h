#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "TDB/versioned_product.h"

namespace geo {
class Polyline_t;
}

// Questions across products, regions and names.
namespace tdb {

class Product_t;

// Appends the product's installed leaf regions.
void GetRegions(const Product_t& product, std::vector<std::uint32_t>& regionIds);
// Adds the product's installed leaf regions that meet the box of a segment of the line, which has
// at least two points. The whole vector is then sorted, and holds each id once.
void GetIntersectingRegions(const geo::Polyline_t& line, const Product_t& product,
                            std::vector<std::uint32_t>& regionIds);

// The translation of a notice into the user's language if there is one, else the path itself.
std::wstring FindNoticeFile(const std::wstring& path);

// A paragraph about each installed product, for support. "None" when they cannot be listed.
std::wstring GetProductsString();

// "Topo" for "Topo v3 NT", "Europe NT" for "Europe NT 2012.10".
std::wstring GetVersionedProductName(const Product_t& product);
// The name that all editions of one map have, and under which they are grouped: "Norway 1:50000
// North" for "Norway 1:50000 North v2". An edition replaces the older ones on a device, so products
// whose names differ by more than a version or a whole date count as two maps.
std::wstring NameOfEditions(const Product_t& product);
void AddProductToVersionedProducts(const Product_t& product, VersionedProducts_t& products);

// Whether two names mean one product: "Europe 2012.10" and "Europe 2012 1" do. The last word counts
// only up to its last "0", so "Europe 2012" and "Europe 2015" do as well.
bool NameMatch(const std::wstring& a, const std::wstring& b);

bool SupportsNamedTrails(std::uint32_t productId);

// The encoding (WIN/encoding.h) of an installed product's texts, and the system's for any other id.
// For the lists of maps on devices.
unsigned int ProductEncoding(std::uint32_t productId);

}  // namespace tdb
