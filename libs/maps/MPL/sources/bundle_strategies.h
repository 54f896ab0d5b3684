#pragma once

namespace mpl {

class MapsDataFactory_t;
class ProductFileFactory_t;

// Teaches the factories the products that are installed as bundles:
//
//     PRODUCT FOLDER/00000042/    the maps of region 42, for both categories of content
//     BASE MAP FOLDER/            the base maps; a sort file has the name of one of them
//     MDR FOLDER/                 the family's search index
//
// The boxes of the regions are those in the product file, so no map is opened for them. The
// time-zone map is the first map in a disk image.
void AddBundleStrategies(MapsDataFactory_t& dataFactory, ProductFileFactory_t& fileFactory);

}  // namespace mpl
