import { ArcElement, Chart, DoughnutController } from 'chart.js';

Chart.register(ArcElement, DoughnutController);

/** Draws parts of a whole; the figures stand beside it. Answers how to take it away. */
export function drawDoughnut(canvas: HTMLCanvasElement, parts: readonly number[], colours: readonly string[]) {
  const chart = new Chart(canvas, {
    type: 'doughnut',
    data: { datasets: [{ data: [...parts], backgroundColor: [...colours], borderWidth: parts.length > 1 ? 1 : 0 }] },
    options: { animation: false, responsive: false, events: [], cutout: '64%' },
  });
  return () => chart.destroy();
}
