#pragma once

namespace err {

// Makes reports list the products of tdb::ProductDir(), without the damaged ones: writing a report
// must not end the program. No bundle is read until a report asks.
void ReportRegisteredProducts();

}  // namespace err
