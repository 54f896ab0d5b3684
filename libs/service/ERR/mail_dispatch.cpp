#include "ERR/mail_dispatch.h"

#include "ERR/registry.h"
#include "NET/exception.h"
#include "NET/http_file.h"
#include "NET/server_session.h"
#include "NET/url.h"
#include "THR/cancel.h"
#include "WIN/debug_server.h"
#include "plat/percent.h"
#include "plat/utf8.h"

namespace err {

namespace {

constexpr wchar_t cServlet[] = L"emailDispatch/servlet/EmailDispatch";

// Ordinary texts stay as they are. What would end the field, or mean something else in it, does
// not.
std::string Field(const std::wstring& text) {
    constexpr std::string_view cWithAMeaning = "%&+=#";
    return plat::PercentEscaped(plat::ReadableUtf8(text), [&](char c) {
        return c >= ' ' && c <= '~' && cWithAMeaning.find(c) == cWithAMeaning.npos;
    });
}

std::string Form(const Mail_t& mail) {
    std::string form = "body=" + plat::ReadableUtf8(net::UrlEncodeString(mail.body)) +
                       "&subject=" + Field(mail.subject);
    if (mail.mailbox) {
        form += "&toEmail=" + Field(*mail.mailbox);
    }
    return form;
}

}  // namespace

bool HasMailDispatch() {
    return !ReportWebServer().empty();
}

DispatchAnswer_t SendMail(const Mail_t& mail, win::Duration_t timeout) {
    DispatchAnswer_t answer;
    if (!HasMailDispatch()) {
        return answer;
    }
    try {
        net::ServerSession_t session(ReportWebServer(), net::gcHttpsPort);
        net::HttpFile_t file(session.Connection(), timeout, timeout);
        file.SetVerb(net::HttpCommand_t::Post);
        file.OpenURL(cServlet);
        file.SetBodyData(L"application/x-www-form-urlencoded", Form(mail), {});
        file.SendRequest(thr::CancelRequestedFunctor_t());
        if (file.WasBodyDropped()) {
            win::DebugServer().PrintLine("No report was sent: it was redirected");
            return answer;
        }
        file.QueryInfoStatusCode(answer.status);
        answer.hasContent = !file.Response().empty();
    } catch (const net::Exception_t& error) {  // above all, silence
        win::DebugServer().PrintLine("No report was sent: ", error.what());
        answer = {};
    }
    return answer;
}

}  // namespace err
