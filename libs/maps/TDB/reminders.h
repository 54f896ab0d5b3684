#pragma once

#include <vector>

// The rules behind ProductDir_t::GetProductsToNag.
namespace tdb {

class Product_t;

// One product for each update reminder group, by ascending group. Of equal versions the first
// stays.
std::vector<const Product_t*> NewestOfReminderGroups(const std::vector<const Product_t*>& products);

// A product whose maps ask for it is due a year after its file was written, and again 30 days after
// each reminder. Those on cards never are.
bool IsDueForReminder(const Product_t& product);

}  // namespace tdb
