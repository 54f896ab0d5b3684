#pragma once

#include <map>
#include <string>

#include "GLO/smart_ptr.h"
#include "GLO/temporary_value.h"
#include "UDB/database/database.h"

namespace dxh {

// Notes from which file each track comes that is inserted into a database:
//
//     DatabaseObserver_t observer(database, files);
//     observer.Watch(path, [&] { ReadTracks(path, database); });
//
// A track that is in the list already keeps its file. The database must outlive the observer.
class DatabaseObserver_t : public udb::StdObserver_t, public glo::NonCopyable_t {
public:
    using TrackFiles_t = std::map<udb::TrackId_t, std::wstring>;

    DatabaseObserver_t(udb::Database_t& database, TrackFiles_t& files)
        : mDatabase(database), mFiles(files) {
        mDatabase.Broadcaster().Attach(this);
    }
    ~DatabaseObserver_t() override { mDatabase.Broadcaster().Detach(this); }

    template <typename Read>
    void Watch(const std::wstring& path, Read read) {
        const glo::TemporaryValue_t watching(mPath, &path);
        read();
    }

    void trk_insert(const udb::TrackId_t& key, const udb::Track_t&) override {
        if (mPath != nullptr) {
            mFiles.emplace(key, *mPath);
        }
    }

private:
    udb::Database_t& mDatabase;
    TrackFiles_t& mFiles;
    const std::wstring* mPath = nullptr;
};

}  // namespace dxh
