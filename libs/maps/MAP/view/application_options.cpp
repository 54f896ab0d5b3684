/*
 * Tells from the program's internal name, put in upper case and searched for two names in
 * capitals, whether it is a suite application; this is done once, on first use.
 */
#include "MAP/view/application_options.h"

#include "GLO/text.h"
#include "base/metadata.h"

namespace map {

ApplicationOptions_t::ApplicationOptions_t() {
    const std::wstring name = glo::toupperstr(base::system::AppMetaData().internalName);
    const auto contains = [&name](const wchar_t* program) {
        return name.find(program) != name.npos;
    };
    suiteApplication = contains(L"ROUTALIS") || contains(L"QUAYMONT");
}

const ApplicationOptions_t& ApplicationOptions() {
    static const ApplicationOptions_t& options = *new ApplicationOptions_t;
    return options;
}

}  // namespace map
