"""Teaches the network that reads whole dictations, with PyTorch (Debian's python3-torch and libopenblas0-pthread).

    reading.py DICTATIONS ABOUT WEIGHTS

`reading.mjs` writes the first two, and reads the weights, as bytes in the order in which `src/report/placing/readingNetwork.ts` has
them. It goes on from those that the file holds already.
"""
import json
import math
import os
import random
import sys

os.environ["OPENBLAS_NUM_THREADS"] = "1"  # Each process has a core of its own.

import numpy as np
import torch
import torch.distributed as dist
import torch.multiprocessing as mp
from torch import nn

SIZE = 192
MARKS = 3  # Nothing, a comma, a full stop; a bit each tells which may stand.
STOP = 4
ASKED = 2  # Whether a remark relies on the last one, and whether it belongs to a conclusion.

ROUNDS = 10
PROCESSES = 8
WORDS = 2500  # At once, in each process.
REMARKS = 400  # About so many are in them.
RATE = 1.5e-3
DROPOUT = 0.3
HIDE_TRAIT, HIDE_WORD = 0.15, 0.08
# What it knows of words, the network for slips knows, too: where this learns anew, that has to.
LEARNS_WORDS = True
EDITED = ("edited", "careful")
# An editor's marks tell more than a writer's, who might as well have set others: how often each is shown in a round.
TIMES = {"careful": 20, "marked": 3, "edited": 5, "spoken": 1, "written": 0.35, "short": 1}
SECTIONS_COUNT, ASKED_COUNT = 0.5, 0.3


def load(path):
    with open(path, encoding="utf8") as lines:
        for line in lines:
            one = json.loads(line)
            yield {**one, **{part: np.array(one[part]) for part in ("words", "allowed", "paused")}}


def groups_in(one):
    """What may stand in another order: sentences, with those remarks that make sense only behind them."""
    if one["remarks"]:
        starts = [remark["at"] for remark in one["remarks"] if remark["at"] == 0 or remark["relies"] < 1]
    else:
        starts = [i for i, marks in enumerate(one["allowed"]) if i == 0 or marks == STOP]
    return list(zip(starts, [*starts[1:], len(one["words"])]))


def sentences_in(one):
    """The stretches of words, up to the conclusion, that stand in a report by themselves."""
    end = next((remark["at"] for remark in one["remarks"] if remark["concludes"]), len(one["words"]))
    begins = [remark["at"] for remark in one["remarks"] if remark["at"] < end and remark["relies"] < 1]
    starts = [at for at in begins if at == 0 or one["allowed"][at] == STOP]
    return list(zip(starts, [*starts[1:], end])), end


def mixed(one, other, rng):
    """Sentences of two dictations of like studies, one among the other: each has new neighbours."""
    (own, end), (more, _) = sentences_in(one), sentences_in(other)
    parts = [(one, part) for part in own] + [(other, part) for part in more]
    rng.shuffle(parts)
    parts = [*parts[: max(1, len(own))], (one, (end, len(one["words"])))]
    remarks, at = [], 0
    for of, (start, stop) in parts:
        remarks += [{**remark, "at": at + remark["at"] - start} for remark in of["remarks"] if start <= remark["at"] < stop]
        at += stop - start
    both = {part: np.concatenate([of[part][start:stop] for of, (start, stop) in parts]) for part in ("words", "allowed", "paused")}
    at = 0
    for _, (start, stop) in parts:
        if at < len(both["words"]) and stop > start:
            both["allowed"][at], both["paused"][at] = STOP, int(both["paused"][at] or rng.random() < 0.6)
        at += stop - start
    return {**one, **both, "remarks": remarks}


def said_again(one, rng):
    """How somebody may say it: only a part, in another order, and with other pauses. -1 is the remark of words without one."""
    kind, allowed, paused = one["kind"], one["allowed"], one["paused"]
    groups = groups_in(one)
    concluding = next((remark["at"] for remark in one["remarks"] if remark["concludes"]), None)
    is_edited, is_written = kind in ("marked", *EDITED), kind == "written"
    is_part, is_shuffled = rng.random() < 0.25, False
    if is_part:
        first = int(rng.random() * len(groups))
        groups = groups[first : first + 1 + int(3 * rng.random() * rng.random())]
    elif not is_edited and rng.random() < 0.3:
        is_shuffled = True
        described = [group for group in groups if concluding is None or group[0] < concluding]
        rng.shuffle(described)
        groups = [*described, *groups[len(described) :]]
    order = np.concatenate([np.arange(start, end) for start, end in groups])
    marks = allowed[order]
    if is_shuffled and kind != "short":
        marks[order == 0] = STOP  # What came first comes later now.
    # Who says little draws breath behind each remark, or nowhere.
    is_bare = is_part and rng.random() < 0.3
    is_other = not is_written and (is_part or rng.random() < (0.5 if kind in EDITED else 0.7))
    between = 0.9 + 0.1 * rng.random() if is_part else math.sqrt(rng.random())
    within = 0.1 * rng.random() ** 2
    if is_bare:
        pauses = np.zeros(len(order), dtype=int)
    elif is_written or is_other:
        rests = paused[order] > 0 if kind in ("spoken", "short") else marks >= STOP
        chance = np.array([rng.random() for _ in order])
        pauses = (chance < np.where(rests, between, within)).astype(int)
    else:
        pauses = paused[order]
    of = np.full(len(allowed), -1)
    for number, remark in enumerate(one["remarks"]):
        of[remark["at"] :] = number
    words, of = one["words"][order], of[order]
    at = np.flatnonzero(order == concluding) if concluding is not None and rng.random() < 0.5 else []
    if len(at):  # «Заключение» is the first word of all.
        marks[at] = 0
        words, marks, pauses, of = (np.insert(all, at, new) for all, new in ((words, 0), (marks, STOP), (pauses, 1), (of, -1)))
    pauses[0], marks[0] = 1, 0
    return words, marks, pauses, of, one


class Network(nn.Module):
    hidden = HIDE_WORD  # So much of what is said.

    def __init__(self, about):
        super().__init__()
        places, pauses = about["places"], about["pauses"]
        longest = max(map(len, places))
        self.traits = nn.Embedding(max(pauses) + 2, SIZE, padding_idx=max(pauses) + 1)
        nothing = self.traits.padding_idx
        self.places = torch.tensor([own + [nothing] * (longest - len(own)) for own in [*places, []]])
        self.pauses = torch.tensor(pauses)
        self.reads = nn.GRU(SIZE, SIZE, 2, bidirectional=True, batch_first=True, dropout=DROPOUT)
        self.between = nn.Linear(4 * SIZE, SIZE)
        self.marks = nn.Linear(SIZE, MARKS)
        self.within = nn.Linear(5 * SIZE, SIZE)
        self.subjects = nn.Linear(SIZE, about["titles"] + ASKED)
        self.hide = nn.Dropout(DROPOUT)
        nn.init.normal_(self.traits.weight, 0, 0.1)

    def hear(self, words, pauses, beside=0):
        """What is seen of each word by itself, what is known of it among the others, and what speaks for each mark before it."""
        own, at = torch.unique(words, return_inverse=True)
        traits = self.traits(self.places[own])
        if self.training:
            traits = traits * (torch.rand(traits.shape[:2]) > HIDE_TRAIT).unsqueeze(-1) / (1 - HIDE_TRAIT)
        seen = traits.sum(1)[at]
        if self.training:
            seen = seen * (torch.rand(words.shape) > self.hidden).unsqueeze(-1)
        is_word = (words < len(self.places) - 1).unsqueeze(-1)
        known, _ = self.reads(self.hide(seen + self.traits(self.pauses[pauses]) + beside) * is_word)
        known = self.hide(known)
        before = torch.cat([torch.zeros_like(known[:, :1]), known[:, :-1]], 1)
        return seen, known, self.marks(self.hide(torch.relu(self.between(torch.cat([before, known], 2)))))

    def forward(self, words, pauses, remarks):
        """Gives what speaks for each mark before each word, and for each section and answer of each remark."""
        seen, known, marks = self.hear(words, pauses)
        is_said = remarks >= 0

        def together(numbers, how):
            of = remarks[is_said].unsqueeze(1).expand(-1, numbers.shape[-1])
            nothing = torch.zeros(int(remarks.max()) + 1, numbers.shape[-1])
            return nothing.scatter_reduce(0, of, numbers[is_said], how, include_self=False)

        told = torch.cat([together(known, "mean"), together(known, "amax"), together(seen, "mean")], 1)
        return marks, self.subjects(self.hide(torch.relu(self.within(told))))

    def parts(self):
        """In the order of the file: for each matrix what its lines tell, and what always holds; and what each trait adds."""
        for layer in "l0", "l1":
            for way in "", "_reverse":
                for of in "ih", "hh":
                    for part in "weight", "bias":
                        yield getattr(self.reads, f"{part}_{of}_{layer}{way}").t()
        for linear in self.between, self.marks, self.within, self.subjects:
            yield linear.weight.t()
            yield linear.bias
        yield self.traits.weight[:-1]

    def write(self, path, step):
        weights = torch.cat([part.reshape(-1) for part in self.parts()]) / step
        with open(path, "wb") as file:
            file.write(weights.round().clamp(-127, 127).to(torch.int8).numpy().tobytes())

    @torch.no_grad()
    def read(self, path, step):
        known = torch.from_numpy(np.fromfile(path, dtype=np.int8).astype(np.float32)) * step
        for part in self.parts():
            part.copy_(known[: part.numel()].view(part.shape))
            known = known[part.numel() :]


def together(batch, about):
    """What the network reads, and what it should answer: the marks, and for each remark its sections, all known ones, and the rest."""
    longest = max(len(words) for words, *_ in batch)
    rows, told = [], []
    for words, marks, pauses, of, one in batch:
        numbers = sorted({*of.tolist()} - {-1})
        places = np.full(len(one["remarks"]) + 1, -1)
        places[numbers] = len(told) + np.arange(len(numbers))
        told += [(one["remarks"][number], about["known"][one["template"]]) for number in numbers]
        own = (words, len(about["places"])), (marks, 0), (pauses, 0), (places[of], -1)
        rows.append([np.pad(row, (0, longest - len(row)), constant_values=rest) for row, rest in own])
    right = [remark["suits"] for remark, _ in told]
    asked = torch.tensor([[remark["relies"], remark["concludes"]] for remark, _ in told], dtype=torch.float32)
    return *torch.tensor(np.array(rows)).unbind(1), right, [known for _, known in told], asked.reshape(-1, ASKED)


def batches(dictations, about, rng):
    """Without end, those of like length together."""
    like = {}
    for one in dictations:
        if one["kind"] in EDITED:
            like.setdefault(one["template"], []).append(one)

    def varied(one):
        return mixed(one, rng.choice(like[one["template"]]), rng) if one["kind"] in EDITED and rng.random() < 0.5 else one

    times = [TIMES[one["kind"]] for one in dictations]
    while True:
        shown = [one for one, count in zip(dictations, times) for _ in range(int(count) or int(rng.random() < count))]
        rng.shuffle(shown)
        for start in range(0, len(shown), 600):
            said = sorted((said_again(varied(one), rng) for one in shown[start : start + 600]), key=lambda one: len(one[0]))
            rows = [[]]
            for one in said:
                if (len(rows[-1]) + 1) * len(one[0]) > WORDS:
                    rows.append([])
                rows[-1].append(one)
            rng.shuffle(rows)
            yield from (together(batch, about) for batch in rows if batch)


ALLOWED = torch.tensor([[float(marks >> mark & 1) for mark in range(MARKS)] for marks in range(2**MARKS)])


def losses(network, batch):
    """How improbable it takes what is right: the marks, the sections, and the answers."""
    words, marks, pauses, of, right, known, asked = batch
    told, answers = network(words, pauses, of)
    may = marks > 0
    of_marks = (told.log_softmax(-1)[may] + torch.log(ALLOWED[marks[may]] + 1e-30)).logsumexp(-1).sum() / -WORDS
    subjects = answers[:, :-ASKED]
    is_known, is_right = torch.full(subjects.shape, -1e9), torch.full(subjects.shape, -1e9)
    for n, suits in enumerate(right):
        is_right[n, suits] = 0
        is_known[n, known[n] if suits else []] = 0
    shares = (subjects + is_right).logsumexp(-1) - (subjects + is_known).logsumexp(-1)
    of_answers = nn.functional.binary_cross_entropy_with_logits(answers[:, -ASKED:], asked.clamp(min=0), reduction="none")
    return of_marks, -shares.sum() / REMARKS, (of_answers * (asked >= 0)).sum() / REMARKS


def meet(rank, path):
    """Each process learns from its own share."""
    torch.set_num_threads(1)
    dist.init_process_group("gloo", init_method=f"file://{path}.meeting", rank=rank, world_size=PROCESSES)


def learn(weights, losses_of, steps):
    """Steps towards what is right for all processes."""
    learner = torch.optim.AdamW(weights, weight_decay=1e-4, betas=(0.9, 0.99))
    lost = []
    for step in range(steps):
        for group in learner.param_groups:
            group["lr"] = RATE * min(1, (step + 1) / 100) * (0.51 + 0.49 * math.cos(math.pi * step / steps))
        learner.zero_grad()
        lost.append(losses_of())
        lost[-1].sum().backward()
        lost[-1] = lost[-1].detach()
        slopes = torch.cat([one.grad.reshape(-1) for one in weights])
        dist.all_reduce(slopes)
        for one in weights:
            one.grad.copy_(slopes[: one.numel()].view(one.shape) / PROCESSES)
            slopes = slopes[one.numel() :]
        nn.utils.clip_grad_norm_(weights, 1)
        learner.step()
        if dist.get_rank() == 0 and (step + 1) % 100 == 0:
            print(f"{step + 1} of {steps} steps: {torch.stack(lost[-100:]).mean(0).numpy().round(4)}", flush=True)


def teach(rank, dictations, about, path, steps):
    meet(rank, path)
    torch.manual_seed(1)
    network = Network(about)
    if os.path.exists(path):
        network.read(path, about["step"])
    network.traits.weight.requires_grad_(LEARNS_WORDS)
    torch.manual_seed(rank)
    told = batches(dictations[rank::PROCESSES], about, random.Random(rank))
    count = torch.tensor([1, SECTIONS_COUNT, ASKED_COUNT])
    learn([one for one in network.parameters() if one.requires_grad], lambda: torch.stack(losses(network, next(told))) * count, steps)
    if rank == 0:
        network.write(path, about["step"])


if __name__ == "__main__":
    said, known, weights = sys.argv[1:]
    with open(known, encoding="utf8") as file:
        about = json.load(file)
    everything = list(load(said))
    random.Random(1).shuffle(everything)
    shown = sum(len(one["words"]) * TIMES[one["kind"]] for one in everything)
    total = int(ROUNDS * shown / (WORDS * PROCESSES))
    mp.start_processes(teach, (everything, about, weights, total), PROCESSES, start_method="fork")
