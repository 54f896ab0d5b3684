/*
 * Computes MD5 sums through OpenSSL's EVP interface and writes them as hexadecimal text. The
 * public functions differ in where their bytes come from: a file, a stream or a rotated text. They
 * feed these to an Md5_t of their own with Add and take the text from Finish at the end. A failed
 * OpenSSL call throws Error_t, so no partial sum is returned.
 */
#include "WIN/files/md5.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>

#include <memory>
#include <vector>

#include "FIL/file.h"
#include "GLO/exception.h"
#include "GLO/text.h"
#include "THR/cancel.h"
#include "WIN/encoding.h"
#include "WIN/error.h"

namespace win {

namespace {

// The library would take itself apart when the process ends, under workers that still use it. That
// can only be forbidden before its first use, whoever makes it.
[[maybe_unused]] const int cLivesUntilTheEnd = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);

// One sum in the making. The constructor starts it and Finish ends it; OpenSSL wants a new
// initialisation before any further Add, so an object serves for one sum.
class Md5_t {
public:
    Md5_t() : mContext(EVP_MD_CTX_new(), EVP_MD_CTX_free) {
        // A context that could not be allocated counts as a failed call and throws before null is
        // used.
        Check(mContext ? EVP_DigestInit_ex(mContext.get(), EVP_md5(), nullptr) : 0);
    }

    void Add(const void* bytes, std::size_t count) {
        Check(EVP_DigestUpdate(mContext.get(), bytes, count));
    }

    std::wstring Finish() {
        unsigned char digest[EVP_MAX_MD_SIZE];
        unsigned int size = 0;
        Check(EVP_DigestFinal_ex(mContext.get(), digest, &size));
        constexpr wchar_t cDigits[] = L"0123456789abcdef";
        std::wstring text;
        for (unsigned int i = 0; i < size; ++i) {
            // The high half comes first: 0x2f gives "2" (0x2f >> 4) and then "f" (0x2f & 15).
            text += cDigits[digest[i] >> 4];
            text += cDigits[digest[i] & 15];
        }
        return text;
    }

private:
    static void Check(int succeeded) {
        if (succeeded != 1) {
            throw Error_t(__FILE__, __LINE__);
        }
    }

    std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> mContext;
};

// 'Z' is 25 after 'A', and (25 + 13) % 26 = 12 gives 'M'. '[' is 27 after 'A' and stays. So do the
// bytes of characters beyond ASCII, whether char is signed or not.
char Rotated13(char letter) {
    const char first = letter >= 'a' ? 'a' : 'A';
    return letter >= first && letter < first + 26
               ? static_cast<char>(first + (letter - first + 13) % 26)
               : letter;
}

}  // namespace

std::wstring CreateMD5Sum(const std::wstring& path) {
    BytesProcessedIntf_t silent;
    thr::CancelRequestedFunctor_t never;
    return CreateMD5Sum(path, silent, never);
}

std::wstring CreateMD5Sum(const std::wstring& path, BytesProcessedIntf_t& progress,
                          thr::CancelRequested_t& cancelRequested) {
    // This zero is reported before the file is opened, so a listener hears of the start even when
    // opening throws.
    progress.BytesProcessed(0);
    Md5_t sum;
    fil::File_t file(path, fil::FileIntf_t::OpenForRead, fil::FileIntf_t::ShareRead);
    std::vector<char> block(0x8000);
    while (const std::uint64_t count = file.Read(block.data(), block.size())) {
        sum.Add(block.data(), count);
        progress.BytesProcessed(count);
        if (cancelRequested()) {
            throw glo::Terminate_t(__FILE__, __LINE__);
        }
    }
    return sum.Finish();
}

std::wstring CreateMD5Sum(std::istream& stream) {
    Md5_t sum;
    char block[1024];
    // The last, short block sets the stream's fail state but still has a count, so the count ends
    // the loop.
    while (stream.read(block, sizeof block), stream.gcount() > 0) {
        sum.Add(block, static_cast<std::size_t>(stream.gcount()));
    }
    return sum.Finish();
}

std::wstring Rotate13AndCreateMD5Sum(const std::wstring& text) {
    std::string turned = glo::string(text, gcEncodingUtf8);
    for (char& letter : turned) {
        letter = Rotated13(letter);
    }
    Md5_t sum;
    sum.Add(turned.data(), turned.size());
    return sum.Finish();
}

}  // namespace win
