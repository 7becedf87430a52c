#include "Products/Mirell/OnlineClient/Module/CHttpConnection.h"

#include <qt6keychain/keychain.h>

#include <nettle/blowfish.h>
#include <nettle/cbc.h>

namespace {

constexpr char s_startVector[] = "90817263"; // a part of the format
constexpr qsizetype s_keySize = 16;

class COnlineModule final : public IOnlineModule {
public:
    std::unique_ptr<IHttpConnection> MakeConnection() override { return std::make_unique<CHttpConnection>(); }

    QByteArray Encipher(QByteArrayView bytes, QByteArrayView key) override
    {
        QByteArray padded(bytes.data(), bytes.size());
        padded.append((BLOWFISH_BLOCK_SIZE - bytes.size() % BLOWFISH_BLOCK_SIZE) % BLOWFISH_BLOCK_SIZE, '\0');
        return Run(
            padded, key, [](const blowfish_ctx& state, uint8_t* vector, size_t size, uint8_t* to, const uint8_t* from) {
                cbc_encrypt(&state, reinterpret_cast<nettle_cipher_func*>(blowfish_encrypt), BLOWFISH_BLOCK_SIZE,
                    vector, size, to, from);
            });
    }

    QByteArray Decipher(QByteArrayView bytes, QByteArrayView key) override
    {
        return Run(
            bytes, key, [](const blowfish_ctx& state, uint8_t* vector, size_t size, uint8_t* to, const uint8_t* from) {
                cbc_decrypt(&state, reinterpret_cast<nettle_cipher_func*>(blowfish_decrypt), BLOWFISH_BLOCK_SIZE,
                    vector, size, to, from);
            });
    }

    void UseKeyring(Secret what, const QString& name, const QString& value,
        std::function<void(bool done, QString value)> done) override
    {
        const QString service = QStringLiteral("MirellDesk online storage");
        QKeychain::Job* job = nullptr;
        if (what == Secret::Write) {
            auto* const write = new QKeychain::WritePasswordJob(service);
            write->setTextData(value);
            job = write;
        } else if (what == Secret::Read) {
            job = new QKeychain::ReadPasswordJob(service);
        } else {
            job = new QKeychain::DeletePasswordJob(service);
        }
        job->setInsecureFallback(false); // never into a file
        job->setKey(name);
        QObject::connect(job, &QKeychain::Job::finished, job, [done = std::move(done)](QKeychain::Job* ended) {
            const auto* const read = qobject_cast<QKeychain::ReadPasswordJob*>(ended);
            const bool isDone = ended->error() == QKeychain::NoError;
            if (!isDone && ended->error() != QKeychain::EntryNotFound)
                qWarning("Keyring: %s", qUtf8Printable(ended->errorString()));
            done(isDone, read && isDone ? read->textData() : QString());
        });
        job->start(); // deletes itself
    }

private:
    template<typename Step>
    static QByteArray Run(QByteArrayView bytes, QByteArrayView key, Step step)
    {
        if (key.size() != s_keySize || bytes.size() % BLOWFISH_BLOCK_SIZE != 0)
            return {};
        blowfish_ctx state;
        blowfish_set_key(&state, s_keySize, reinterpret_cast<const uint8_t*>(key.data())); // weak keys are keys, too
        uint8_t vector[BLOWFISH_BLOCK_SIZE];
        std::copy_n(s_startVector, BLOWFISH_BLOCK_SIZE, vector);
        QByteArray result(bytes.size(), Qt::Uninitialized);
        step(state, vector, static_cast<size_t>(bytes.size()), reinterpret_cast<uint8_t*>(result.data()),
            reinterpret_cast<const uint8_t*>(bytes.data()));
        return result;
    }
};

} // namespace

extern "C" [[gnu::visibility("default")]] IOnlineModule* MakeOnlineModule()
{
    static COnlineModule s_module;
    return &s_module;
}
