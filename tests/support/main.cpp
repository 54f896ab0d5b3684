// Runs the tests of one library. The process gets a home folder of its own, so that no test sees
// the user's files or those of a test that runs beside it.
#include <gmock/gmock.h>
#include <stdlib.h>

#include <filesystem>
#include <string>

namespace {

class Home_t {
public:
    Home_t() {
        std::string path = (std::filesystem::temp_directory_path() / "suite-test-XXXXXX").string();
        if (mkdtemp(path.data()) == nullptr) {
            abort();
        }
        mPath = path;
        Set("HOME", "");
        Set("XDG_CONFIG_HOME", "/config");
        Set("XDG_CACHE_HOME", "/cache");
        Set("XDG_DATA_HOME", "/data");
        Set("TMPDIR", "/tmp");
        setenv("LANG", "en_US.UTF-8", 1);
        setenv("TZ", "UTC", 1);
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
        for (const char* name :
             {"LC_ALL", "LC_MEASUREMENT", "LC_MESSAGES", "LC_TIME", "LANGUAGE", "PLAT_RESOURCES",
              "http_proxy", "https_proxy", "all_proxy", "no_proxy", "HTTP_PROXY", "HTTPS_PROXY",
              "ALL_PROXY", "NO_PROXY"}) {
            unsetenv(name);
        }
    }
    ~Home_t() {
        std::error_code ignored;
        std::filesystem::remove_all(mPath, ignored);
    }

private:
    void Set(const char* name, const char* folder) {
        std::filesystem::create_directories(mPath + folder);
        setenv(name, (mPath + folder).c_str(), 1);
    }
    std::string mPath;
};

}  // namespace

int main(int argc, char** argv) {
    const Home_t home;
    testing::InitGoogleMock(&argc, argv);
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    return RUN_ALL_TESTS();
}
