#pragma once

// Gives the routes of older and foreign files the activity profiles that they need.
namespace udb {

class Database_t;
class Route_t;

// For every route without a profile: EnsureValidProfile. True when there was such a route. The
// caller completes the transaction.
bool UpdateLegacyRoutes(Database_t& database, int defaultProfileId);

// Gives routes without a profile one, as above, by default the current one, or that for driving if
// there is none. A route that is meant to go straight, unlike its profile, moves to the profile for
// direct routes, and one that is meant to follow roads away from that. One that is meant to be
// calculated differently from its profile moves to a profile of the same activity that calculates
// so. If that has to be made, the user is told. A route whose profile does not exist stays as it
// is. Completes the transaction.
void UpdateRoutesToDesiredCalculationMode(Database_t& database);

// Whether both have one profile once that is done.
bool AreCalculatedAlike(const Route_t& a, const Route_t& b);

}  // namespace udb
