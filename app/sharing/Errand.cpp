#include "Errand.h"

#include "failureReason.h"
#include "onMainThread.h"

void Errand::run(std::function<Sequel(const std::stop_token &)> work, Failed failed)
{
    cancel();
    m_stop = m_worker.addOperation([=, this](const std::stop_token &stop) {
        Sequel sequel;
        try {
            if (!stop.stop_requested())
                sequel = work(stop);
        } catch (const std::exception &error) {
            if (failed)
                sequel = [failed, reason = failureReason(error)] { failed(reason); };
        }
        onMainThread(this, [stop, sequel] {
            if (sequel && !stop.stop_requested())
                sequel();
        });
    });
}

void Errand::cancelAndWait()
{
    cancel();
    m_worker.waitUntilDone();
}
