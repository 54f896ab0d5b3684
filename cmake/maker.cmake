# Facts about the maker and this build. Where a value is not known, the default is one that is
# reserved for tests or examples. libs/plat/maker.h.in says what each is for.
set(MAKER_USB_VENDOR_ID "0x1209" CACHE STRING "USB vendor id of the maker's devices")
set(MAKER_SCHEMA_HOST "schemas.brelko.example" CACHE STRING "Host in the names of the maker's XML schemas")
set(MAKER_RELEASE_ACCOUNTS "release;builder;packager" CACHE STRING "The three accounts whose builds count as releases")
set(MAKER_SHARING_HOST "sharing.example" CACHE STRING "Host of the service that recommends pages on social networks")
set(MAKER_SHARING_PUBLISHER "brelko" CACHE STRING "The maker's name at that service")
if(DEFINED ENV{USER})
    set(account "$ENV{USER}")
else()
    set(account "unknown")
endif()
set(MAKER_BUILD_ACCOUNT "${account}" CACHE STRING "The account that makes this build")

list(GET MAKER_RELEASE_ACCOUNTS 0 MAKER_RELEASE_ACCOUNT_0)
list(GET MAKER_RELEASE_ACCOUNTS 1 MAKER_RELEASE_ACCOUNT_1)
list(GET MAKER_RELEASE_ACCOUNTS 2 MAKER_RELEASE_ACCOUNT_2)
configure_file("${CMAKE_SOURCE_DIR}/libs/plat/maker.h.in" "${CMAKE_BINARY_DIR}/generated/plat/maker.h" @ONLY)
include_directories("${CMAKE_BINARY_DIR}/generated")
