#pragma once

#include <memory>

// The C library has a global function jnl(), so the namespace can't be global too. Once it is
// declared here, `jnl::` and `namespace jnl` find it as usual; only `::jnl::` does not.
inline namespace journals {
namespace jnl {}
}  // namespace journals

namespace jnl {

// One change of a database, and how to take it back.
//
// A transaction stands in a journal as a start mark, its changes and a complete mark. The marks are
// actions too: the database makes them.
class Action_t {
public:
    virtual ~Action_t() = default;

    // Does the opposite of the change. The database records that as a change of its own, which is
    // what makes redoing possible.
    virtual void Undo() const = 0;

    virtual bool StartPlayback() const { return false; }  // true for the complete mark only
    virtual bool StopPlayback() const { return false; }   // true for the start mark only

    // Called when the change can't be undone any more, newest first within a transaction. The files
    // of a record that it erased may go now.
    virtual void Cleanup() {}

    virtual std::unique_ptr<Action_t> Clone() const = 0;
};

}  // namespace jnl
